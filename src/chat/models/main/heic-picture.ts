import convert from 'heic-convert';

/** A photo as iPhones store it, which no browser but Apple's reads, as JPEG. */
export async function heicToJpeg(dataUrl: string): Promise<string> {
  const buffer = Buffer.from(dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64');
  const jpeg = await convert({ buffer, format: 'JPEG', quality: 0.92 });
  return `data:image/jpeg;base64,${Buffer.from(jpeg).toString('base64')}`;
}
