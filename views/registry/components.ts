import type { ComponentType } from 'react';
import Loader from 'views/pages/Loader';
import PatchNotes from 'views/pages/PatchNotes';
import TitleBar from 'views/root/TitleBar';
import Blank from 'views/shared/Blank';

/** Every view that a window, a page or a service names. */
export const components = {
  Blank,
  Loader,
  PatchNotes,
  TitleBar,
} satisfies Record<string, ComponentType<never>>;

export type ViewName = keyof typeof components;
