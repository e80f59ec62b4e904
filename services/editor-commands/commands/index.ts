import { CenterItemsCommand } from './center-items';
import {
  CreateConnectionCommand,
  EditConnectionCommand,
  RemoveConnectionCommand,
} from './connections';
import { CreateExistingItemCommand } from './create-existing-item';
import { CreateFolderCommand } from './create-folder';
import { CreateNewItemCommand } from './create-new-item';
import { CreateSceneCommand } from './create-scene';
import { CropItemsCommand } from './crop-items';
import {
  AddFilterCommand,
  EditFilterPropertiesCommand,
  PasteFiltersCommand,
  RemoveFilterCommand,
  ReorderFiltersCommand,
  ToggleFilterCommand,
} from './filters';
import { FitToScreenCommand } from './fit-to-screen';
import { FlipItemsCommand } from './flip-items';
import {
  HideMixerSourceCommand,
  MuteSourceCommand,
  SetAudioSettingsCommand,
  SetDeflectionCommand,
  UnhideMixerSourcesCommand,
} from './mixer';
import { MoveItemsCommand } from './move-items';
import { NudgeItemsCommand } from './nudge-items';
import { RenameFolderCommand, RenameSceneCommand, RenameSourceCommand } from './rename';
import { ReorderNodesCommand } from './reorder-nodes';
import { ResetTransformCommand } from './reset-transform';
import { ResizeItemsCommand } from './resize-items';
import { RotateItemsCommand } from './rotate-items';
import { StretchToScreenCommand } from './stretch-to-screen';
import {
  CreateTransitionCommand,
  EditTransitionCommand,
  RemoveTransitionCommand,
  SetDefaultTransitionCommand,
} from './transitions';

/** Every command by the name under which it is run. */
export const commands = {
  AddFilterCommand,
  CenterItemsCommand,
  CreateConnectionCommand,
  CreateExistingItemCommand,
  CreateFolderCommand,
  CreateNewItemCommand,
  CreateSceneCommand,
  CreateTransitionCommand,
  CropItemsCommand,
  EditConnectionCommand,
  EditFilterPropertiesCommand,
  EditTransitionCommand,
  FitToScreenCommand,
  FlipItemsCommand,
  HideMixerSourceCommand,
  MoveItemsCommand,
  MuteSourceCommand,
  NudgeItemsCommand,
  PasteFiltersCommand,
  RemoveConnectionCommand,
  RemoveFilterCommand,
  RemoveTransitionCommand,
  RenameFolderCommand,
  RenameSceneCommand,
  RenameSourceCommand,
  ReorderFiltersCommand,
  ReorderNodesCommand,
  ResetTransformCommand,
  ResizeItemsCommand,
  RotateItemsCommand,
  SetAudioSettingsCommand,
  SetDefaultTransitionCommand,
  SetDeflectionCommand,
  StretchToScreenCommand,
  ToggleFilterCommand,
  UnhideMixerSourcesCommand,
};

type Commands = typeof commands;

export type CommandName = keyof Commands;

export type CommandArguments<Name extends CommandName> = ConstructorParameters<Commands[Name]>;

export type CommandResult<Name extends CommandName> = ReturnType<
  InstanceType<Commands[Name]>['execute']
>;

/** A command's name with its arguments. */
export type CommandCall = {
  [Name in CommandName]: [commandType: Name, ...commandArgs: CommandArguments<Name>];
}[CommandName];
