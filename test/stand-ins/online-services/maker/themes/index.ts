/*
 * Serves the themes through three routes: a description as JSON, single pictures, and the packed
 * archive. The description numbers the pictures by the place of a scene in sceneNames, and the
 * picture route turns that number back into the name, so both rest on the same order. Pictures and
 * archives are drawn anew at each request.
 */
import { demand, Reply } from '../../replies';
import type { Routes } from '../../server';
import { type Look, looks } from './looks';
import { drawScene, packOverlay, sceneNames } from './scenes';

/**
 * Compares as text, because a segment of a path is a string while an id is a number: "1289" finds
 * the look with id 1289.
 */
function find(key: keyof Look, value: string) {
  const look = looks.find(look => String(look[key]) === value);
  demand(look, 'one of the six themes');
  return look;
}

/** The themes that new users are offered, which anybody may fetch. */
export const themeRoutes: Routes = {
  'GET /api/overlay/:id': (request, id) => {
    demand(!request.token(), 'no token');
    const look = find('id', id);
    const picture = (name: number | string) => `${request.origin}/theme-pictures/${id}/${name}.png`;
    return {
      data: {
        id: look.id,
        name: look.name,
        custom_images: Object.fromEntries(sceneNames.map((name, place) => [name, picture(place)])),
        designer: { name: 'Atelier Wren', avatar: picture('avatar'), website: request.origin },
      },
    };
  },
  'GET /theme-pictures/:id/:name.png': async (_, id, name) => {
    // For "avatar" the number is NaN, no scene name is found, and the picture is drawn without a
    // title.
    const picture = await drawScene(find('id', id), sceneNames[Number(name)]);
    return new Reply(200, { 'content-type': 'image/png' }, picture);
  },
  'GET /marketplace/overlays/:designer/:folder/:file.overlay': async (
    _,
    _designer,
    _folder,
    file,
  ) => new Reply(200, { 'content-type': 'application/zip' }, await packOverlay(find('file', file))),
};
