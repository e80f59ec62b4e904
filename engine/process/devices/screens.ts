import x11, {
  type Callback,
  type Crtc,
  type Monitors,
  type Output,
  type ScreenResources,
  type XDisplay,
} from 'x11';

export interface Screen {
  x: number;
  y: number;
  width: number;
  height: number;
}

const reply = <T>(ask: (callback: Callback<T>) => void): Promise<T> =>
  new Promise((resolve, reject) => {
    ask((error, result) => (error ? reject(error) : resolve(result)));
  });

/** The screens of the desktop, in pixels and in the order in which the studio numbers them. */
export async function listScreens(display: string): Promise<Screen[]> {
  const { client, screen } = await reply<XDisplay>(done => {
    x11.createClient({ display }, done).on('error', error => done(error, undefined as never));
  });
  try {
    const monitors = await reply<Monitors>(done => client.require('randr', done as never));
    const resources = await reply<ScreenResources>(done =>
      monitors.GetScreenResourcesCurrent(screen[0].root, done),
    );
    const screens: Screen[] = [];
    for (const id of resources.outputs) {
      const time = resources.config_timestamp;
      const output = await reply<Output>(done => monitors.GetOutputInfo(id, time, done));
      if (!output.crtc) continue;
      const { x, y, width, height } = await reply<Crtc>(done =>
        monitors.GetCrtcInfo(output.crtc, time, done),
      );
      screens.push({ x, y, width, height });
    }
    return screens;
  } finally {
    client.close();
  }
}
