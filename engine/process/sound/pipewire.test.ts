import { env } from 'node:process';

// The same tests once more, on the server that most desktops have today.
env.TEST_SOUND = 'pipewire';
await import('./sound-server.test');
