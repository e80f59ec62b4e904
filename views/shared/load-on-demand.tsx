import { type ComponentType, type ReactNode, useEffect, useState } from 'react';

/**
 * A view whose script is loaded when it is first shown. It awaits the script itself: Suspense would
 * hold it back for up to 300 ms.
 */
export function loadOnDemand<Props extends object>(
  load: () => Promise<{ default: ComponentType<Props> }>,
) {
  let loaded: ComponentType<Props> | undefined;
  // biome-ignore lint/correctness/noComponentHookFactories: called once a view, at the top of a module
  return function OnDemand({ whileLoading, ...props }: Props & { whileLoading?: ReactNode }) {
    const [View, setView] = useState(() => loaded);
    useEffect(() => {
      if (View) return;
      load().then(
        script => {
          loaded = script.default;
          setView(() => script.default);
        },
        // Thrown in a render, it reaches the boundary.
        error =>
          setView(() => {
            throw error;
          }),
      );
    }, [View]);
    return View ? <View {...(props as Props)} /> : whileLoading;
  };
}
