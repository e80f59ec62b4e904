import type { CSSProperties, ReactNode } from 'react';
import { Form } from 'views/shared/inputs';

interface ObsSettingsSectionProps {
  title?: string;
  style?: CSSProperties;
  children?: ReactNode;
}

/** A framed part of a page, with labels above their inputs. */
export const ObsSettingsSection = ({ title, style, children }: ObsSettingsSectionProps) => (
  <section className="section" style={style}>
    {title && <h2>{title}</h2>}
    <div className="section-content">
      <Form layout="vertical">{children}</Form>
    </div>
  </section>
);
