import type { ComponentType } from 'react';
import Loader from 'views/pages/Loader';
import PatchNotes from 'views/pages/PatchNotes';
import Studio from 'views/pages/Studio';
import StudioEditor from 'views/root/studio-editor/StudioEditor';
import TitleBar from 'views/root/TitleBar';
import Blank from 'views/shared/Blank';
import Display from 'views/shared/Display';
import NameFolder from 'views/windows/names/NameFolder';
import NameScene from 'views/windows/names/NameScene';
import RenameSource from 'views/windows/names/RenameSource';

/** Every view that a window, a page or a service names. */
export const components = {
  Blank,
  Display,
  Loader,
  NameFolder,
  NameScene,
  PatchNotes,
  RenameSource,
  Studio,
  StudioEditor,
  TitleBar,
} satisfies Record<string, ComponentType<never>>;
