import { livingObjects } from './engine-object';
import { Global } from './global';
import { Input, inputs } from './input';
import { OutputFlag } from './source-types';

export interface HotkeyRecord {
  /** 1 is a source. */
  ObjectType: number;
  ObjectName: string;
  HotkeyName: string;
  HotkeyId: number;
}

/** The studio carries these out itself, but offers them only for inputs that name them. */
const soundHotkeys = ['TOGGLE_MUTE', 'TOGGLE_UNMUTE', 'PUSH_TO_MUTE', 'PUSH_TO_TALK'];

/** An id is the input's number and the place of the hotkey in its list. */
const idsForEachInput = 100;

function hotkeysOf(input: Input): string[] {
  // By its type: a file without sound must not cost the user the keys for the next one.
  const sound = Global.getOutputFlagsFromId(input.id) & OutputFlag.audio ? soundHotkeys : [];
  return [...input.engineHotkeys, ...sound];
}

export const hotkeyCalls = {
  OBS_API_QueryHotkeys(): HotkeyRecord[] {
    return [...inputs.values()].flatMap(input =>
      hotkeysOf(input).map((hotkey, index) => ({
        ObjectType: 1,
        ObjectName: input.name,
        HotkeyName: hotkey,
        HotkeyId: input.handle * idsForEachInput + index,
      })),
    );
  },

  OBS_API_ProcessHotkeyStatus(id: number, pressed: boolean) {
    const input = livingObjects.get(Math.floor(id / idsForEachInput));
    if (!(input instanceof Input)) return;
    const hotkey = input.engineHotkeys[id % idsForEachInput];
    if (hotkey) input.act({ action: 'hotkey', hotkey, pressed: !!pressed });
  },
};
