import { Button } from 'antd';
import { Component, type ReactNode } from 'react';
import { $t } from 'services/i18n';
import { ViewNotice } from './ViewNotice';

/** When a view fails, it alone is replaced, by a word about it and a way to go on. */
export class ViewBoundary extends Component<{ children: ReactNode }, { hasFailed: boolean }> {
  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override state = { hasFailed: false };

  override render() {
    if (!this.state.hasFailed) return this.props.children;
    return (
      <ViewNotice
        text={$t(
          'Something went wrong in this part of the window. Your scenes, streams and recordings go on.',
        )}
      >
        <Button onClick={() => this.setState({ hasFailed: false })}>{$t('Try Again')}</Button>
      </ViewNotice>
    );
  }
}
