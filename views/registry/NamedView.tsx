import type { ComponentType, ReactNode } from 'react';
import { loadOnDemand } from 'views/shared/load-on-demand';
import { components, firstViews } from './components';
import { ViewBoundary } from './ViewBoundary';

interface NamedViewProps {
  name: string;
  /** When their data change the view starts afresh; a new callback alone changes nothing. */
  componentProps?: object;
  /** Shown until the view's script is there. */
  whileLoading?: ReactNode;
}

const views = new Map(Object.entries(firstViews)) as Map<string, ComponentType>;
for (const [name, load] of Object.entries(components)) {
  views.set(name, loadOnDemand(load as () => Promise<{ default: ComponentType }>));
}

/** Shows a view of the registry. A name without a view shows nothing. */
export function NamedView({ name, componentProps = {}, whileLoading }: NamedViewProps) {
  const View = views.get(name);
  const loadingProps: object = name in components ? { whileLoading } : {};
  return (
    <ViewBoundary key={`${name} ${JSON.stringify(componentProps)}`}>
      {View && <View {...componentProps} {...loadingProps} />}
    </ViewBoundary>
  );
}
