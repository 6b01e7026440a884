/**
 * Types the default export of heic-convert: image bytes in, JPEG or PNG bytes out.
 */
declare module 'heic-convert' {
  export default function convert(image: {
    buffer: Uint8Array;
    format: 'JPEG' | 'PNG';
    quality?: number;
  }): Promise<ArrayBuffer>;
}
