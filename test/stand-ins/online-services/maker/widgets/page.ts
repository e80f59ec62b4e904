/*
 * Makes the page of a widget and the sound of its alerts. The page carries its first state as a
 * constant, draws from it, and then listens to a web socket for news. News with a state replaces
 * the whole state, and an ordinary widget redraws itself. An alert box only remembers that state
 * and stays hidden until an alert comes, which it shows for the duration in the settings of that
 * kind.
 */
import { Reply } from '../../replies';

/**
 * The border of an alert names no colour, so it takes the text colour that the script sets on the
 * same element.
 */
const style = `
  body { margin: 0; height: 100vh; overflow: hidden; font: 20px/1.4 sans-serif }
  main { box-sizing: border-box; height: 100%; padding: 16px 24px; border-radius: 12px; overflow: hidden }
  main.alert { display: grid; place-items: center; text-align: center; border: 60px solid }
  main[hidden] { display: none }
  h1 { margin: 0 0 8px; font-size: 1.5em }
  p { margin: 0; white-space: nowrap; overflow: hidden; text-overflow: ellipsis }
  .bar { margin-bottom: 8px; padding: 0 12px; border-radius: 6px }`;

/** Nothing in it moves: a page that is told nothing draws nothing. */
const script = `
  const main = document.querySelector('main');
  let { state, title, isAlertBox, socket } = start;
  let hiding;
  const add = (tag, textContent) => main.appendChild(Object.assign(document.createElement(tag), { textContent }));

  function drawSettings() {
    const { settings, goal } = state;
    main.replaceChildren();
    main.hidden = false;
    main.style.background = settings.background_color ?? '#1b2a33';
    main.style.color = settings.text_color ?? settings.font_color ?? '#ffffff';
    add('h1', goal?.title ?? goal?.boss_name ?? title);
    if (goal) {
      const [now, all] = [goal.current_amount ?? goal.current_health, goal.goal_amount ?? goal.total_health];
      const bar = Object.assign(add('p', now + ' / ' + all), { className: 'bar' });
      bar.style.background = 'linear-gradient(90deg, ' + settings.bar_color + ' ' + (100 * now) / all + '%, ' + settings.bar_bg_color + ' 0)';
      bar.style.color = settings.bar_text_color;
      bar.style.lineHeight = (settings.bar_thickness ?? 48) + 'px';
    }
    for (const [key, value] of Object.entries(settings)) {
      if (!key.startsWith('custom_') && typeof value !== 'object') add('p', key + ': ' + value);
    }
  }

  function showAlert({ kind, name, amount }) {
    const get = field => state.settings[kind + '_' + field];
    if (!get('enabled')) return;
    main.replaceChildren();
    add('div', get('message_template').replace('{name}', name).replace('{amount}', amount));
    Object.assign(main.style, { color: get('font_color'), background: '#1b2a33', fontSize: parseInt(get('font_size')) + 'px', fontWeight: get('font_weight') });
    Object.assign(main, { className: 'alert', hidden: false });
    clearTimeout(hiding);
    hiding = setTimeout(() => { main.hidden = true; }, get('alert_duration'));
    if (get('sound_href')) Object.assign(new Audio(get('sound_href')), { volume: get('sound_volume') / 100 }).play();
  }

  if (!isAlertBox) drawSettings();
  new WebSocket(socket).onmessage = ({ data }) => {
    const news = JSON.parse(data);
    state = news.state ?? state;
    if (!isAlertBox) drawSettings();
    else if (news.alert) showAlert(news.alert);
  };`;

/** An alert is a thick frame in the colour of its text. Every other widget lists its settings. */
export function widgetPage(start: {
  title: string;
  isAlertBox: boolean;
  /**
   * Ends with the path of the kind, by which the server knows what news to send.
   */
  socket: string;
  /**
   * The settings and the goal, which may be null. With a goal, a bar is filled by 100 * now / all
   * percent: 25 of 200 colours 12.5% of it.
   */
  state: object;
}) {
  const data = JSON.stringify(start).replaceAll('<', '\\u003c');
  // The order matters: main has to exist when the script looks it up, and start has to be declared
  // before the script takes it apart.
  const html = `<!doctype html><html lang="en"><title>${start.title}</title><style>${style}</style>
    <main hidden></main><script>const start = ${data};${script}</script>`;
  return new Reply(200, { 'content-type': 'text/html; charset=utf-8' }, html);
}

/** A second of 880 Hz. */
export function alertSound() {
  const rate = 16_000;
  // A header of 44 bytes, then 16,000 samples of two bytes each: 32,044 in all.
  const file = Buffer.alloc(44 + rate * 2);
  // The dots only hold the place of the length, which the next line writes over them: 32,036, as
  // the first 8 bytes do not count.
  file.write('RIFF....WAVEfmt ');
  file.writeUInt32LE(file.length - 8, 4);
  // The length of the format; plain samples of one channel; their rates; two bytes of 16 bits each.
  for (const [index, word] of [16, 0x10001, rate, rate * 2, 0x100002].entries())
    file.writeUInt32LE(word, 16 + index * 4);
  file.write('data', 36);
  file.writeUInt32LE(rate * 2, 40);
  for (let sample = 0; sample < rate; sample++) {
    // The peak of 20,000 stays within the 32,767 that a signed sample can hold; beyond that the
    // write would throw.
    file.writeInt16LE(
      Math.round(20_000 * Math.sin((2 * Math.PI * 880 * sample) / rate)),
      44 + sample * 2,
    );
  }
  return new Reply(200, { 'content-type': 'audio/wav' }, file);
}
