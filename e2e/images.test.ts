/*
 * Runs picture files through the page's own intake, because decoding, shrinking and drawing need
 * the canvas of a browser.
 */
import { expect, test } from 'vitest';
import { startApp } from './harness/app';

test('pictures for a message are shrunk, get a white ground, and only four are taken', async () => {
  const { page, remove } = await startApp();
  const result = await page.evaluate(async () => {
    const { ingestImageFiles, loadImageFromDataURL } = window.ImageUtils!;
    const draw = async (width: number, height: number): Promise<File> => {
      const canvas = Object.assign(document.createElement('canvas'), { width, height });
      // Black covers only the left half, so the right half of the PNG stays transparent.
      canvas.getContext('2d')!.fillRect(0, 0, width / 2, height);
      const blob = await new Promise<Blob | null>((done) => canvas.toBlob(done));
      return new File([blob!], 'shot.png', { type: 'image/png' });
    };
    const broken = new File(['no picture'], 'broken.png', { type: 'image/png' });
    const small = await draw(1000, 800);
    const notices: string[] = [];
    // Five files go in. The fifth is ignored, and the broken one still uses up one of the four
    // places, which leaves three.
    const { accepted, rejected } = await ingestImageFiles([await draw(4000, 3000), broken, small, small, small], {
      toast: (message) => notices.push(message),
    });
    const context = document.createElement('canvas').getContext('2d')!;
    // Column 1500 of the shrunk picture, well beyond its 784 painted ones, lands on the pixel that
    // is read below.
    context.drawImage(await loadImageFromDataURL(accepted[0]!.dataUrl), -1500, 0);
    return {
      sizes: accepted.map(({ width, height }) => `${width}×${height}`),
      rejected,
      notices,
      ground: [...context.getImageData(0, 0, 1, 1).data],
    };
  });
  // The large one is scaled by 0.392, the small one keeps its size.
  expect(result).toEqual({
    sizes: ['1568×1176', '1000×800', '1000×800'],
    rejected: 1,
    notices: ['最多 4 张图片，超出部分已忽略', '1 张图片处理失败（过大或已损坏），已跳过'],
    ground: [255, 255, 255, 255],
  });
  await remove();
});
