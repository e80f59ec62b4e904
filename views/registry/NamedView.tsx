import { type ComponentType, useEffect, useState } from 'react';
import { components, firstViews } from './components';
import { ViewBoundary } from './ViewBoundary';

interface NamedViewProps {
  name: string;
  /** When their data change the view starts afresh; a new callback alone changes nothing. */
  componentProps?: object;
}

const loaded = new Map(Object.entries(firstViews)) as Map<string, ComponentType>;
const loaders = new Map(Object.entries(components)) as Map<
  string,
  () => Promise<{ default: ComponentType }>
>;

/** Awaits the view's script itself: Suspense would hold it back for up to 300 ms. */
function LoadedView({ name, componentProps }: NamedViewProps) {
  const [View, setView] = useState(() => loaded.get(name));
  useEffect(() => {
    if (View) return;
    loaders
      .get(name)?.()
      .then(script => {
        loaded.set(name, script.default);
        setView(() => script.default);
      })
      .catch(error =>
        // Thrown in a render, it reaches the boundary.
        setView(() => {
          throw error;
        }),
      );
  }, [name, View]);
  return View ? <View {...componentProps} /> : null;
}

/** Shows a view of the registry. A name without a view shows nothing. */
export function NamedView({ name, componentProps = {} }: NamedViewProps) {
  return (
    <ViewBoundary key={`${name} ${JSON.stringify(componentProps)}`}>
      <LoadedView name={name} componentProps={componentProps} />
    </ViewBoundary>
  );
}
