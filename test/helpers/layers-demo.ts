import type { RunningStudio } from './studio';

/** Opens the view `LayersDemo` in a window of 800 by 500 at a place of the screen, and gives its page. */
export async function openLayersDemo(
  studio: RunningStudio,
  windowId: string,
  position: { x: number; y: number },
  queryParams: { src?: string; partition?: string } = {},
) {
  await (await studio.page('main')).locator('canvas').first().waitFor();
  const size = { width: 800, height: 500 };
  const options = JSON.stringify({ componentName: 'LayersDemo', position, size, queryParams });
  await studio.evaluate(
    'main',
    `sm.getResource('WindowsService').createOneOffWindow(${options}, '${windowId}')`,
  );
  const page = await studio.page(windowId);
  await page.getByRole('button', { name: 'Menu' }).waitFor();
  return page;
}
