/**
 * Holds two small apps as plain data: their manifests, and their files by path. Both share one
 * page and one script, so the difference lies in the manifests: the first app has two permissions
 * and a source, the second has neither. The script depends on the page, since it ties each action
 * to the button with the same id.
 */
const common = { version: '1.0.0', icon: 'icon.svg' };

/** The first asks for what it needs. The second has the same page, and asks for nothing. */
export const manifests = {
  scoreboard: {
    ...common,
    name: 'Scoreboard',
    permissions: ['tarvo.scenes-sources', 'tarvo.authorization'],
    sources: [
      {
        id: 'board',
        name: 'Board',
        type: 'browser_source',
        about: { description: 'A green board for the score.' },
        file: 'board.html',
        initialSize: { type: 'relative', width: 0.25, height: 0.25 },
      },
    ],
    pages: [{ slot: 'top_nav', file: 'index.html', persistent: true }],
  },
  plain: {
    ...common,
    name: 'Plain Notes',
    permissions: [],
    sources: [],
    pages: [{ slot: 'top_nav', file: 'index.html' }],
  },
};

/**
 * The ids of the buttons must equal the keys of `actions` in the script. The wide margin keeps the
 * told lines below the display, which starts at 60 and is 180 high, so it ends at 240.
 */
const page = `<!doctype html><html lang="en"><title>An app</title>
  <body style="margin: 16px; font: 14px system-ui; color: white; background: #334455">
  <input aria-label="Note" placeholder="Note">
  <button id="add">Add the board</button> <button id="move">Move it</button>
  <button id="show">Show the scene</button> <button id="signIn">Sign in</button>
  <pre id="told" style="margin-top: 240px; white-space: pre-wrap"></pre>
  <script src="app.js"></script>`;

/**
 * `add` must have finished before `move`, which reads the id from `item`. The doubled backslash
 * leaves `\n` for the browser to read, where a single one would break the quoted text in two.
 */
const script = `
  const { Authorization, Display, Scenes, Sources } = quillmarchOBS.v1;
  const tell = line => document.getElementById('told').append(line + '\\n');
  let item;
  const actions = {
    async add() {
      const source = await Sources.createAppSource('Board', 'board');
      item = await Scenes.createSceneItem((await Scenes.getActiveScene()).id, source.id);
    },
    move: () => Scenes.updateSceneItem({ id: item.id, transform: { position: { x: 720, y: 405 } } }),
    show: () => Display.create({ position: { x: 16, y: 60 }, size: { x: 320, y: 180 } }),
    signIn: () => Authorization.showAuthorizationWindow(
      new URL('sign-in.html', location).href,
      { title: 'Sign in' },
      ({ type, url }) => tell(url ? type + ' ' + url : type),
    ),
  };
  for (const [id, act] of Object.entries(actions)) {
    document.getElementById(id).onclick = () => act().catch(tell);
  }`;

/**
 * The first part of a path must be an id from `manifests`, as the address in an app's record ends
 * with it. The icons have no entry because a route draws them.
 */
export const appFiles = {
  'scoreboard/index.html': page,
  'scoreboard/app.js': script,
  'scoreboard/board.html': '<!doctype html><body style="background: #00c800">',
  'scoreboard/sign-in.html': '<!doctype html><a href="/app-sign-in/allow">Allow</a>',
  'plain/index.html': page,
  'plain/app.js': script,
};
