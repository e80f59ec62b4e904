import { AddFilesCommand } from './add-files';
import { CenterItemsCommand } from './center-items';
import {
  CreateConnectionCommand,
  EditConnectionCommand,
  RemoveConnectionCommand,
} from './connections';
import { CopyNodesCommand } from './copy-nodes';
import { CreateExistingItemCommand } from './create-existing-item';
import { CreateFolderCommand } from './create-folder';
import { CreateNewItemCommand } from './create-new-item';
import { CreateSceneCommand } from './create-scene';
import { CropItemsCommand } from './crop-items';
import { EditSourcePropertiesCommand, EditSourceSettingsCommand } from './edit-source';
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
  HideItemsCommand,
  SetBlendingMethodCommand,
  SetBlendingModeCommand,
  SetDeinterlacingFieldOrderCommand,
  SetDeinterlacingModeCommand,
  SetScaleFilterCommand,
} from './item-values';
import {
  HideMixerSourceCommand,
  MuteSourceCommand,
  SetAudioSettingsCommand,
  SetDeflectionCommand,
  UnhideMixerSourcesCommand,
} from './mixer';
import { MoveItemsCommand } from './move-items';
import { NudgeItemsCommand } from './nudge-items';
import {
  RemoveFolderCommand,
  RemoveItemCommand,
  RemoveNodesCommand,
  RemoveSceneCommand,
  RemoveSourceCommand,
} from './remove';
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
import { UngroupFolderCommand } from './ungroup-folder';
import { UngroupSceneCommand } from './ungroup-scene';

/** Every command by the name under which it is run. */
export const commands = {
  AddFilesCommand,
  AddFilterCommand,
  CenterItemsCommand,
  CopyNodesCommand,
  CreateConnectionCommand,
  CreateExistingItemCommand,
  CreateFolderCommand,
  CreateNewItemCommand,
  CreateSceneCommand,
  CreateTransitionCommand,
  CropItemsCommand,
  EditConnectionCommand,
  EditFilterPropertiesCommand,
  EditSourcePropertiesCommand,
  EditSourceSettingsCommand,
  EditTransitionCommand,
  FitToScreenCommand,
  FlipItemsCommand,
  HideItemsCommand,
  HideMixerSourceCommand,
  MoveItemsCommand,
  MuteSourceCommand,
  NudgeItemsCommand,
  PasteFiltersCommand,
  RemoveConnectionCommand,
  RemoveFilterCommand,
  RemoveFolderCommand,
  RemoveItemCommand,
  RemoveNodesCommand,
  RemoveSceneCommand,
  RemoveSourceCommand,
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
  SetBlendingMethodCommand,
  SetBlendingModeCommand,
  SetDefaultTransitionCommand,
  SetDeflectionCommand,
  SetDeinterlacingFieldOrderCommand,
  SetDeinterlacingModeCommand,
  SetScaleFilterCommand,
  StretchToScreenCommand,
  ToggleFilterCommand,
  UngroupFolderCommand,
  UngroupSceneCommand,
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
