import type { ComponentType, ReactNode } from 'react';
import { $t } from 'services/i18n';
import type { PageParams } from 'services/navigation';
import { loadOnDemand } from 'views/shared/load-on-demand';
import { components, firstViews, identities } from './components';
import { ViewBoundary } from './ViewBoundary';
import { ViewNotice } from './ViewNotice';

interface NamedViewProps {
  name: string;
  /**
   * When their data change the view starts afresh, unless `identities` names what counts. A new callback
   * alone changes nothing.
   */
  componentProps?: object;
  /** Shown until the view's script is there. */
  whileLoading?: ReactNode;
}

const views = new Map(Object.entries(firstViews)) as Map<string, ComponentType>;
for (const [name, load] of Object.entries(components)) {
  views.set(name, loadOnDemand(load as () => Promise<{ default: ComponentType }>));
}

export const hasView = (name: string) => views.has(name);

const MissingView = () => (
  <ViewNotice text={$t('This part of the studio is not available in this version.')} />
);

/** Shows a view of the registry, or says that there is none of that name. */
export function NamedView({ name, componentProps = {}, whileLoading }: NamedViewProps) {
  const View = views.get(name) ?? MissingView;
  const identity = identities[name]?.(componentProps as { params: PageParams }) ?? componentProps;
  const loadingProps: object = name in components ? { whileLoading } : {};
  return (
    <ViewBoundary key={`${name} ${JSON.stringify(identity)}`}>
      <View {...componentProps} {...loadingProps} />
    </ViewBoundary>
  );
}
