/** Every command by the name under which it is run. */
export const commands = {};

type Commands = typeof commands;

export type CommandName = keyof Commands;

export type CommandArguments<Name extends CommandName> = Commands[Name] extends new (
  ...args: infer A
) => unknown
  ? A
  : never;

type Executed<C> = C extends new (...args: never[]) => { execute(): infer R } ? R : never;

export type CommandResult<Name extends CommandName> = Executed<Commands[Name]>;
