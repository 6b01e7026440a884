/*
 * Turns pictures from the user into JPEGs small enough for a model, and data URLs into message
 * content. `ingestImageFiles` sorts out what is no picture, too large or beyond the free places;
 * `picturesForModel` then decodes each source, has it split into readable parts, and scales and
 * encodes each part. Failures below it arrive there as exceptions and are counted, so one bad file
 * doesn't stop the rest. Nothing is remembered between calls: the caller has to say how many
 * pictures a message already holds. The builders at the end work on data URLs alone.
 */
import { errorMessage } from '../../../base/data/shared/objects';
import { bridge } from '../../bridge/page/bridge';
import { publish } from '../../modules/page/modules';
import { type ImagePart, readableParts } from '../shared/image-parts';

/**
 * `maxRawBytes` is held against the file before it is decoded, `maxBytes` against the JPEG that
 * comes out. `maxSide` is the longer side in pixels.
 */
interface ImageLimits {
  maxCount: number;
  maxSide: number;
  maxBytes: number;
  maxRawBytes: number;
}
export interface CompressedImage {
  dataUrl: string;
  mediaType: 'image/jpeg';
  width: number;
  height: number;
  sizeBytes: number;
}

const MIB = 1024 * 1024;

export const IMAGE_LIMITS: ImageLimits = { maxCount: 4, maxSide: 1568, maxBytes: 2 * MIB, maxRawBytes: 10 * MIB };
/** Tried one after the other until a picture is small enough. */
const JPEG_QUALITIES = [0.92, 0.82, 0.72, 0.6];
/**
 * SVG isn't among the types. The data may contain white space but must not be empty, and nothing
 * else may follow it.
 */
const IMAGE_DATA_URL = /^data:image\/(?:png|jpeg|jpg|webp|gif);base64,[A-Za-z0-9+/=\s]+$/;

interface IngestOptions {
  currentCount?: number;
  limits?: ImageLimits;
  toast?: (message: string) => void;
}
/**
 * `oversized` were turned away by file size, `rejected` failed while being decoded or compressed.
 * 'ok' says only that files were tried: `accepted` may still be empty.
 */
interface IngestResult {
  accepted: CompressedImage[];
  rejected: number;
  oversized: number;
  reason: 'ok' | 'no_images' | 'all_oversized' | 'queue_full';
}
interface Picture {
  dataUrl: string;
}

export function readFileAsDataURL(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    // Thrown inside the executor, this rejects the promise, so callers meet one kind of failure.
    if (typeof FileReader === 'undefined') throw new Error('当前环境不支持 FileReader');
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(new Error('读取图片文件失败'));
    reader.readAsDataURL(file);
  });
}

export function loadImageFromDataURL(dataUrl: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    if (typeof Image === 'undefined') throw new Error('当前环境不支持 Image');
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Error('图片解析失败'));
    image.src = dataUrl;
  });
}

const wholeOf = ({ naturalWidth, naturalHeight }: HTMLImageElement): ImagePart => ({
  x: 0,
  y: 0,
  width: naturalWidth,
  height: naturalHeight,
});

/**
 * Four base64 characters stand for three bytes, less one for each `=` at the end: 12 characters
 * with one `=` are 9 - 1 = 8 bytes. Without a comma there is no data, hence 0.
 */
export function estimateDataUrlBytes(dataUrl: string): number {
  const comma = dataUrl.indexOf(',');
  if (comma < 0) return 0;
  const data = dataUrl.slice(comma + 1).replace(/\s/g, '');
  // The pattern also matches the empty end of a text, so there is a match even without padding.
  const padding = /={0,2}$/.exec(data)![0].length;
  return Math.round((data.length * 3) / 4 - padding);
}

/** Shrinks a picture to the size that model providers accept, as JPEG. */
export async function compressImageFile(file: File, limits = IMAGE_LIMITS): Promise<CompressedImage> {
  // Without a part the whole picture is scaled: a long screenshot isn't split here, unlike in
  // `picturesForModel`.
  return compress(await decodePicture(file), limits);
}

/** By its first bytes: not every system knows the type of a photo from an iPhone. */
const isHeic = (dataUrl: string): boolean =>
  /^.{4}ftyp(?:hei[cmsx]|hev[cmsx]|mif1|msf1)/s.test(atob(dataUrl.slice(dataUrl.indexOf(',') + 1).slice(0, 16)));

/** As browsers can show it: photos of iPhones come as JPEG. */
export async function decodePicture(source: Blob | string): Promise<HTMLImageElement> {
  if (typeof document === 'undefined') throw new Error('当前环境不支持 canvas 压缩');
  const dataUrl = typeof source === 'string' ? source : await readFileAsDataURL(source);
  const image = await loadImageFromDataURL(dataUrl).catch(async (error: unknown) => {
    // Conversion is tried only after the browser itself has failed. `isHeic` looks at 16 base64
    // characters, which are the first 12 bytes. For other formats, or without the bridge, the
    // first error stands.
    if (!isHeic(dataUrl) || !bridge) throw error;
    return loadImageFromDataURL(await bridge.ipc.invoke('heic-to-jpeg', dataUrl));
  });
  if (!image.naturalWidth || !image.naturalHeight) throw new Error('图片尺寸异常');
  return image;
}

/**
 * Draws once and encodes at falling quality until the result fits `maxBytes`. The measurements
 * aren't reduced any further, so a picture that is too large even at the last quality throws.
 */
function compress(image: HTMLImageElement, limits: ImageLimits, part?: ImagePart): CompressedImage {
  const canvas = drawScaled(image, limits.maxSide, part);
  for (const quality of JPEG_QUALITIES) {
    const dataUrl = canvas.toDataURL('image/jpeg', quality);
    const sizeBytes = estimateDataUrlBytes(dataUrl);
    if (sizeBytes <= limits.maxBytes)
      return { dataUrl, mediaType: 'image/jpeg', width: canvas.width, height: canvas.height, sizeBytes };
  }
  throw new Error(`图片过大，压缩后仍超过 ${Math.round(limits.maxBytes / MIB)}MB`);
}

export function drawScaled(image: HTMLImageElement, maxSide: number, part = wholeOf(image)): HTMLCanvasElement {
  // Only ever shrinks: with a `maxSide` of 1568, 3136 × 1000 gets 0.5 and becomes 1568 × 500,
  // while 800 × 600 stays as it is.
  const scale = Math.min(1, maxSide / Math.max(part.width, part.height));
  const canvas = document.createElement('canvas');
  // At least one pixel: 4000 × 1 would get a height of 0.39, rounded to 0, and a canvas without
  // area gives no picture.
  canvas.width = Math.max(1, Math.round(part.width * scale));
  canvas.height = Math.max(1, Math.round(part.height * scale));
  const context = canvas.getContext('2d');
  if (!context) throw new Error('当前环境不支持 canvas 压缩');
  // JPEG knows no transparency: without a ground, clear areas of a screenshot come out black.
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(image, part.x, part.y, part.width, part.height, 0, 0, canvas.width, canvas.height);
  return canvas;
}

/** Windows has no type for photos of iPhones. */
export const isPicture = ({ type, name }: Pick<File, 'type' | 'name'>): boolean =>
  type.startsWith('image/') || (!type && /\.hei[cf]$/i.test(name));

/** Takes what the user pasted or dropped, as far as there is room, and says what was left out. */
export async function ingestImageFiles(
  files: Iterable<File>,
  { currentCount = 0, limits = IMAGE_LIMITS, toast = () => {} }: IngestOptions = {},
): Promise<IngestResult> {
  const images = [...files].filter(isPicture);
  const fitting = images.filter((file) => file.size <= limits.maxRawBytes);
  const oversized = images.length - fitting.length;
  // `oversized` is reported with each refusal, since too large files may have been turned away
  // before the refusal has another reason.
  const refused = (reason: IngestResult['reason']): IngestResult => ({ accepted: [], rejected: 0, oversized, reason });

  if (images.length === 0) return refused('no_images');
  if (oversized > 0) toast(`${oversized} 张图片超过 ${Math.round(limits.maxRawBytes / MIB)}MB，已拒绝`);
  if (fitting.length === 0) return refused('all_oversized');
  // Looked at after the sizes, so that a full message with a too large file gets both notices.
  const room = limits.maxCount - currentCount;
  if (room <= 0) {
    toast(`每条消息最多附带 ${limits.maxCount} 张图片`);
    return refused('queue_full');
  }

  // Cut before decoding: a picture that fails later doesn't let one of those left out move up.
  const taken = fitting.slice(0, room);
  // Gets the whole `room`, not the number of files, so that a long screenshot can use the places
  // that are free.
  const { accepted, rejected, isCut } = await picturesForModel(taken, room, limits);
  if (fitting.length > room) toast(`最多 ${limits.maxCount} 张图片，超出部分已忽略`);
  if (rejected > 0) toast(`${rejected} 张图片处理失败（过大或已损坏），已跳过`);
  if (isCut) toast('长图太长了，只带上了前面一部分，后面的请另外截图再发');
  return { accepted, rejected, oversized, reason: 'ok' };
}

interface PicturesForModel {
  accepted: CompressedImage[];
  rejected: number;
  /** The end of a long one found no room. */
  isCut: boolean;
}

/**
 * Every picture goes to a model through here: in a format and size that services take, and a long screenshot in pieces
 * that can still be read, as far as there is `room`.
 */
export async function picturesForModel(
  sources: readonly (Blob | string)[],
  room = IMAGE_LIMITS.maxCount,
  limits = IMAGE_LIMITS,
): Promise<PicturesForModel> {
  const result: PicturesForModel = { accepted: [], rejected: 0, isCut: false };
  // One after another: several decoded screenshots at once would fill the memory.
  for (const [index, source] of sources.entries()) {
    // Keeps one place for each source still to come. With room for 4 and three sources, the first
    // may take 4 - 0 - 2 = 2 places; if it takes one, the second may take 4 - 1 - 1 = 2.
    const left = room - result.accepted.length - (sources.length - index - 1);
    try {
      const image = await decodePicture(source);
      // Each source may have one part even when `left` is 0 or less. Whoever passes more sources
      // than `room` can therefore get more pictures than that; `ingestImageFiles` cuts its list
      // first.
      const { parts, isCut } = readableParts(wholeOf(image), limits.maxSide, Math.max(1, left));
      // All parts are compressed before the first is added: if one throws, none of this source is
      // kept, and it counts as one rejected.
      result.accepted.push(...parts.map((part) => compress(image, limits, part)));
      result.isCut ||= isCut;
    } catch (error) {
      console.warn('[image-utils] 图片压缩失败:', errorMessage(error));
      result.rejected++;
    }
  }
  return result;
}

export function isValidImageDataUrl(value: unknown): value is string {
  return typeof value === 'string' && IMAGE_DATA_URL.test(value);
}

export function formatImageSize(bytes: number): string {
  if (bytes >= MIB) return `${(bytes / MIB).toFixed(2)}MB`;
  return bytes >= 1024 ? `${Math.round(bytes / 1024)}KB` : `${bytes}B`;
}

function usablePictures(pictures: readonly Picture[]): Picture[] {
  // Cut first, then checked: an invalid one among the first four isn't replaced by a later one.
  return pictures.slice(0, IMAGE_LIMITS.maxCount).filter(({ dataUrl }) => isValidImageDataUrl(dataUrl));
}

export function buildOpenAIImageBlocks(pictures: readonly Picture[], text = ''): object[] {
  // This form takes the data URL whole; Anthropic's wants the media type and the bare data apart.
  const images = usablePictures(pictures).map(({ dataUrl }) => ({ type: 'image_url', image_url: { url: dataUrl } }));
  return [{ type: 'text', text }, ...images];
}

export function buildAnthropicImageBlocks(pictures: readonly Picture[], text = ''): object[] {
  const images = usablePictures(pictures).flatMap(({ dataUrl }) => {
    const parts = /^data:image\/(\w+);base64,(.+)$/.exec(dataUrl);
    if (!parts) return [];
    // The media type is called `image/jpeg`, though data URLs with `jpg` are let through.
    const type = parts[1] === 'jpg' ? 'jpeg' : parts[1];
    return { type: 'image', source: { type: 'base64', media_type: `image/${type}`, data: parts[2] } };
  });
  return [{ type: 'text', text }, ...images];
}

/** The text first, then the valid pictures, at most 4. */
export function buildVisionContentBlocks(pictures: readonly Picture[], text: string, isAnthropic: boolean): object[] {
  return isAnthropic ? buildAnthropicImageBlocks(pictures, text) : buildOpenAIImageBlocks(pictures, text);
}

export const ImageUtils = {
  IMAGE_LIMITS,
  readFileAsDataURL,
  loadImageFromDataURL,
  estimateDataUrlBytes,
  compressImageFile,
  ingestImageFiles,
  isValidImageDataUrl,
  formatImageSize,
  buildOpenAIImageBlocks,
  buildAnthropicImageBlocks,
  buildVisionContentBlocks,
};

publish('ImageUtils', ImageUtils);
