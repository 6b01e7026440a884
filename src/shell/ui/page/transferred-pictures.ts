import { isPicture } from './images';

/** The pictures among what was dropped or pasted. */
export const picturesIn = (transfer: DataTransfer | null): File[] => [...(transfer?.files ?? [])].filter(isPicture);

/** What is copied from a spreadsheet or a letter comes with its picture, and is still a text. */
export function pastedPictures(transfer: DataTransfer | null): File[] {
  const pictures = picturesIn(transfer);
  const lines = transfer?.getData('text/plain').split(/[\r\n]+/) ?? [];
  // Some systems put the names of copied files beside them.
  const isText = lines.some((line) => line.trim() && !pictures.some(({ name }) => line.endsWith(name)));
  return isText ? [] : pictures;
}
