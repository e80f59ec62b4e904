import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { makeFolder } from 'test/helpers/folder';
import { expect, test, vi } from 'vitest';
import { Section } from './section';
import { startSupport } from './support.fixture';

const sectionOf = (report: string, title: string) =>
  report.split(`| ${title} |\n`)[1].split('\n\n')[1];

const problemsOf = (report: string) =>
  sectionOf(report, 'Potential Issues')
    .replace(/^\d+\. /gm, '')
    .split('\n');

test('records and lists are printed by their depth', () => {
  const value = ['text', { One: 1, Inner: { List: [undefined, ['deep']] }, None: null }];
  expect(String(new Section('User', value)).split('\n')).toEqual([
    ...['--------', '| User |', '--------', ''],
    '1. text',
    '2. One: 1',
    '   Inner:',
    '     List:',
    '       1. ',
    '       1. deep',
    '   None: ',
    ...['', ''],
  ]);
});

test('the server gets every section, both scenes of one name, and no secret', async () => {
  const { diagnostics, online, scenes, scene, filters, audio, settings, logIn } =
    await startSupport();
  const { widgetToken } = logIn();
  settings.setSettingValue('Output', 'Mode', 'Advanced');
  settings.setSettingValue('Output', 'bitrate', 2499);
  const camera = scene.createAndAddSource('Face', 'dshow_input', { video_device_id: 'gone' });
  filters.add(camera.sourceId, 'crop_filter', 'Edges');
  const film = scenes.createScene('Scene').createAndAddSource(widgetToken, 'ffmpeg_source');
  film.setVisibility(false);
  audio.views.getSource(film.sourceId)!.setSettings({ audioMixers: 0b100101, monitoringType: 2 });
  audio.views.getSource(film.sourceId)!.setDeflection(0.57);

  const { report_code } = await diagnostics.uploadReport();
  const report = online.support.reports.get(report_code)!.replaceAll('\r', '');
  expect([...report.matchAll(/^\| (.*) \|$/gm)].map(([, title]) => title).join(', ')).toBe(
    'Quillmarch Rirevur Diagnostic Report, Potential Issues, User, System, Configuration, Streams, Crashes, Video, Output, Network, Audio, Available Devices, Dual Output, Scenes, Transitions',
  );
  expect(report).toContain(`Cache: ${[...online.support.archives.keys()]}\n`);
  expect(problemsOf(report)).toEqual([
    'Low streaming bitrate: 2499',
    'Low recording bitrate: 2499',
    'Source Face references device gone which could not be found on the system.',
  ]);
  expect(sectionOf(report, 'User')).toMatch(/Connected Platforms:\n.*\n {5}Platform: twitch$/);
  const [, first, second] = sectionOf(report, 'Scenes').split('\n  Scene:\n');
  expect(first).toContain('Selected Device Name: <DEVICE NOT FOUND>');
  expect(first).toMatch(/Filters:\n {9}1\. Name: Edges/);
  expect(second.split('\n').map(line => line.trim())).toEqual([
    '1. Name: [hidden]',
    'Type: ffmpeg_source',
    'Enabled Audio Tracks: 1, 3, 6',
    'Muted: false',
    'Volume: 57',
    'Monitoring: Monitor and Output',
    'Sync Offset: 0',
    'Visible: false',
    'Filters:',
  ]);
});

test('each report finds the problems of the canvas anew', async () => {
  const { diagnostics, videoSettings } = await startSupport();
  const upscaling = 'Output resolution is higher than Base resolution (upscaling)';
  const cases: [number[], string[]][] = [
    [[1280, 720, 1920, 1080], [upscaling]],
    [[1920, 1080, 1280, 720], ['No issues detected']],
    [
      [1920, 1080, 1920, 1200],
      [
        'Output resolution is not 16:9 aspect ratio: 1920x1200',
        'Base resolution and Output resolution have different aspect ratio',
        upscaling,
        'High Output resolution: 1920x1200',
      ],
    ],
    [
      [640, 360, 640, 360],
      ['Low Output resolution: 640x360', 'Low Base resolution: 640x360'],
    ],
  ];
  for (const [[baseWidth, baseHeight, outputWidth, outputHeight], problems] of cases) {
    videoSettings.setSettings({ baseWidth, baseHeight, outputWidth, outputHeight });
    expect(problemsOf(await diagnostics.generateReport())).toEqual(problems);
  }
});

test('the five newest crashes are listed with their modules', async () => {
  const died = (day: number) => `ERROR:7:2026010${day}:130559: process died`;
  const module = (text: string) => `INFO:7:crashed_module_info: module ${text}`;
  const { diagnostics } = await startSupport({
    files: {
      'crash-handler.log': [
        died(5),
        module('a.dll (C:\\P (x86)\\a.dll)'),
        died(6),
        died(7),
        module('late'),
      ].join('\r\n'),
      'crash-handler.log.old': [died(1), died(2), module('b.dll'), died(3), died(4)].join('\n'),
    },
  });
  const lines = sectionOf(String(diagnostics.generateCrashesSection()), 'Crashes');
  expect(
    [...lines.matchAll(/Jan (\d+) 2026 13:05:00.*\n +Module: (.*)/g)].map(match => match.slice(1)),
  ).toEqual([
    ['07', '(no data)'],
    ['06', 'a.dll (C:\\P (x86)\\a.dll)'],
    ['05', '(no data)'],
    ['04', '(no data)'],
    ['03', 'b.dll (unknown path)'],
  ]);
});

test('Windows is asked for its adapters and rights, and may fail to answer', async () => {
  const { diagnostics, errors } = await startSupport({ platform: 'win32' });
  const folder = makeFolder();
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  async function reportWith(adapters: unknown, exitCode: number) {
    const scripts = {
      powershell: `case "$*" in *Get-CimInstance*Win32_VideoController*) echo '${JSON.stringify(adapters)}';; esac`,
      net: `test "$1" = session && exit ${exitCode}`,
    };
    for (const [name, script] of Object.entries(scripts)) {
      writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
    }
    return diagnostics.generateReport();
  }
  const card = { Name: 'Card', DriverVersion: '3.1', DriverDate: '/Date(1700000000000)/' };
  const lines = `Name: Card\n    Driver Version: 3.1\n    Driver Date: ${new Date(1_700_000_000_000)}`;

  expect(await reportWith(card, 0)).toContain(`GPU 1:\n    ${lines}\nRunning as Admin: true`);
  expect(await reportWith([{}, card], 0)).toContain(`GPU 2:\n    ${lines}`);
  const failed = await reportWith(undefined, 2);
  expect(failed).toContain('Graphics:\nRunning as Admin: false');
  expect(problemsOf(failed)).toEqual(['Not running as admin']);
  expect(errors.mock.lastCall?.[0]).toContain('Error fetching WMI class Win32_VideoController');
});

test('a report fails without its archive, and without a code', async () => {
  const { diagnostics, online } = await startSupport();
  const reports = 'POST /api/v6/desktop/reports';
  online.fail(/^PUT /, 500, 1);
  await expect(diagnostics.uploadReport()).rejects.toThrow('500');
  expect(online.requestsTo(reports)).toEqual([]);
  for (const fault of [503, 'html', { body: {} }] as const) {
    online.fail(reports, fault, 1);
    await expect(diagnostics.uploadReport()).rejects.toBeDefined();
  }
});
