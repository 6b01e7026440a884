/*
 * Finds texts that are hard to read by measuring pixels instead of trusting style rules. A
 * screenshot with all text made transparent gives the ground; in the page, each visible text's
 * colour is laid over the ground at several places and the contrast is reckoned there. The page
 * must stand still between the picture and the search, as places are looked up in both.
 */
import type { Page } from 'playwright-core';

const LEAST = 4.5;

/** Leaves what is behind the texts. */
const NO_TEXT = `*, *::before, *::after {
  color: transparent !important;
  -webkit-text-fill-color: transparent !important;
  text-shadow: none !important;
  transition: none !important;
}
text { fill: transparent !important; }`;

/** The visible texts that stand out from their ground by less than 4.5 to 1, with how much they do. */
export async function faintTexts(page: Page): Promise<string[]> {
  const ground = await page.screenshot({ style: NO_TEXT, animations: 'disabled' });
  return page.evaluate(findFaint, { ground: ground.toString('base64'), least: LEAST });
}

/**
 * Runs in the page, where nothing of this module exists: all it needs is defined inside or passed
 * in.
 */
async function findFaint({ ground, least }: { ground: string; least: number }): Promise<string[]> {
  const bytes = Uint8Array.from(atob(ground), (character) => character.charCodeAt(0));
  const picture = await createImageBitmap(new Blob([bytes]));
  const drawing = new OffscreenCanvas(picture.width, picture.height).getContext('2d', { willReadFrequently: true })!;
  drawing.drawImage(picture, 0, 0);
  // Picture pixels per page pixel; at 2, the place 100, 50 is read at 200, 100.
  const scale = picture.width / innerWidth;
  const swatch = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!;

  // Relative luminance, from 0 for black to 1 for white. Black on white thus gives 1.05 / 0.05, or
  // 21 to 1.
  const lightness = (color: ArrayLike<number>): number => {
    const [red = 0, green = 0, blue = 0] = [...Array.from(color).slice(0, 3)].map((value) =>
      value <= 10 ? value / 3294.6 : ((value / 255 + 0.055) / 1.055) ** 2.4,
    );
    return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
  };
  const contrastAt = (x: number, y: number, color: string, opacity: number): number => {
    const { data } = drawing.getImageData(Math.round(x * scale), Math.round(y * scale), 1, 1);
    // The last call left its own opacity here; without the reset the old pixel would shine through
    // the ground.
    swatch.globalAlpha = 1;
    swatch.fillStyle = `rgb(${data[0]} ${data[1]} ${data[2]})`;
    swatch.fillRect(0, 0, 1, 1);
    swatch.globalAlpha = opacity;
    swatch.fillStyle = color;
    swatch.fillRect(0, 0, 1, 1);
    const [light, dark] = [lightness(data), lightness(swatch.getImageData(0, 0, 1, 1).data)].sort((a, b) => b - a);
    return (light! + 0.05) / (dark! + 0.05);
  };
  // Opacities multiply up the tree: 0.5 within 0.5 gives 0.25.
  const opacityOf = (element: Element | null): number =>
    element ? Number(getComputedStyle(element).opacity) * opacityOf(element.parentElement) : 1;
  const takesNoPointer = (element: Element): boolean => getComputedStyle(element).pointerEvents === 'none';
  const isInSight = (element: Element, x: number, y: number): boolean => {
    const hit = document.elementFromPoint(x, y);
    // An element that takes no pointer is never hit itself, so a hit on one of its ancestors will
    // do.
    return !!hit && (element.contains(hit) || (takesNoPointer(element) && hit.contains(element)));
  };

  // Emoji bring their own colours, so a text of nothing else is skipped.
  const PICTURES = /\p{Emoji_Presentation}|\p{Extended_Pictographic}\uFE0F/gu;
  const faint = new Set<string>();
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    const element = text.parentElement!;
    if (!text.data.replace(PICTURES, '').trim() || element.closest(':disabled, script, style, select')) continue;
    if (!element.checkVisibility({ opacityProperty: true, visibilityProperty: true })) continue;
    const range = document.createRange();
    range.selectNodeContents(text);
    const [line] = range.getClientRects();
    if (!line || line.width < 2) continue;
    const style = getComputedStyle(element);
    const color = element instanceof SVGElement ? style.fill : style.color;
    const opacity = opacityOf(element);
    const y = line.y + line.height / 2;
    const places = [0.1, 0.3, 0.5, 0.7, 0.9].map((part) => line.x + line.width * part);
    // The second lowest counts: of 2, 5, 5.1, 5.3 and 6 it is 5, so a single odd place does no
    // harm. With fewer than two places in sight the text passes.
    const contrasts = places.filter((x) => isInSight(element, x, y)).map((x) => contrastAt(x, y, color, opacity));
    // A line or a drawing may cross one of the places.
    const contrast = contrasts.sort((a, b) => a - b)[1] ?? least;
    if (contrast < least)
      faint.add(
        `${contrast.toFixed(2)} ${element.className || element.id || element.localName}: ${text.data.trim().slice(0, 20)}`,
      );
  }
  return [...faint];
}
