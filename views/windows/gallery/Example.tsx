import { Alert } from 'antd';
import type { ReactNode } from 'react';
import { InputWrapper } from 'views/shared/inputs';
import { useSharedComponentsLibrary } from './gallery-module';

const frames = { none: undefined, section: 'section', 'section-alt': 'section section-alt' };

export function Example({ title, children }: { title: string; children: ReactNode }) {
  const { background, layout } = useSharedComponentsLibrary();
  if (background === 'error') {
    return (
      <Alert
        type="error"
        title={title}
        description={children}
        style={{ marginBottom: 24, width: '100%' }}
      />
    );
  }
  // Rows of an inline form have no space below them.
  const rows = layout === 'inline' && { display: 'grid', gap: 16 };
  return (
    <div className={frames[background]} style={{ width: '100%', ...rows }}>
      <InputWrapper nolabel={layout !== 'horizontal'} style={{ marginBottom: 8 }}>
        <h2 style={{ margin: 0 }}>{title}</h2>
      </InputWrapper>
      {children}
    </div>
  );
}
