import { publish } from '../../../shell/start/page/modules';
import { addStickyNote, getStickyNotes, removeNote } from './note-records';

export function registerStickyNotes(): void {
  publish('getStickyNotes', getStickyNotes);
  publish('addStickyNote', addStickyNote);
  publish('deleteStickyNote', removeNote);
}
