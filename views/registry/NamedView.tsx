import type { ComponentType } from 'react';
import { components } from './components';
import { ViewBoundary } from './ViewBoundary';

interface NamedViewProps {
  name: string;
  /** When their data change the view starts afresh; a new callback alone changes nothing. */
  componentProps?: object;
}

/** Shows a view of the registry. A name without a view shows nothing. */
export function NamedView({ name, componentProps = {} }: NamedViewProps) {
  const View = (components as unknown as Record<string, ComponentType>)[name];
  if (!View) return null;
  return (
    <ViewBoundary key={`${name} ${JSON.stringify(componentProps)}`}>
      <View {...componentProps} />
    </ViewBoundary>
  );
}
