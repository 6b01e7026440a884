import { isComposing, isTyping, onEnter } from '../../../base/dom/page/keys';
import { keeping } from '../../../shell/store/page/keep';
import { Autosave } from '../../../shell/ui/page/autosave';
import { both } from '../../../shell/ui/page/edits';
import { isAnythingOpen } from '../../../shell/ui/page/outside';
import { CAME_BACK, JOINED } from '../../../shell/ui/page/record-form';
import { showToast } from '../../../shell/ui/page/toast';
import { updateNode } from '../shared/operations';
import { draw, showEdit, sizeOf, world } from './canvas';
import { type Edit, marks } from './marks';
import {
  changeQuietly,
  currentNodes,
  currentProject,
  findNode,
  isStored,
  recordBefore,
  showStored,
  showUnstored,
  whenKept,
} from './projects';

type Field = HTMLInputElement | HTMLTextAreaElement;
const KINDS = { title: 'line', content: 'text' } as const;

const fieldOf = (): Field | null => world().querySelector<Field>('.wm-editing');

/** Each second, so that a crash costs no more than that. */
const autosave = new Autosave(store, { pause: 1000, longest: 1000 });

function store(): void {
  const field = fieldOf();
  const { edit } = marks;
  if (!edit || !field) return;
  const { before, field: name, isNew } = edit;
  const typed = field.value.trim() || (isNew ? before.title : '');
  const node = findNode(before.id);
  if (!node || typed === edit.seen.trim()) return;
  const isOther = node[name] !== edit.seen && node[name] !== typed;
  const text = isOther ? both(KINDS[name], typed, node[name]) : typed;
  edit.seen = text;
  if (isOther) {
    field.value = text;
    showToast(JOINED, 'info');
  }
  if (node[name] === text) return;
  const { width, height } = sizeOf(node);
  const { kept } = keeping(() =>
    changeQuietly((nodes) => updateNode(nodes, before.id, { [name]: text, width, height })),
  );
  void kept.then((isKept) => {
    if (!isKept) edit.seen = findNode(before.id)?.[name] ?? before[name];
  });
}

/** A card that others have deleted comes back with what is being typed on it; one that the disk has refused stays. */
export function rescueEdited(): void {
  const typed = fieldOf()?.value.trim();
  const { edit } = marks;
  if (!edit || findNode(edit.before.id)) return;
  if (!isStored(edit.before.id)) {
    showUnstored(edit.before, edit.project);
    return;
  }
  if (!typed || typed === edit.before[edit.field].trim()) return;
  edit.seen = typed;
  changeQuietly((nodes) => [...nodes, { ...edit.before, [edit.field]: typed }]);
  showToast(CAME_BACK, 'info');
}

/** What the disk has refused, by the places on cards where it was typed. */
const unkept = new Map<string, Pick<Edit, 'before' | 'project' | 'field'> & { typed: string }>();
const placeOf = (id: string, field: Edit['field']): string => `${field} ${id}`;

/** As soon as its project is seen and nobody types elsewhere, such a text is there to be typed on. */
export function resumeUnkept(): void {
  const shown = currentProject()?.id;
  const lost = [...unkept.values()].find(({ project }) => !shown || project.id === shown);
  if (!lost || marks.edit) return;
  const { before, project, field } = lost;
  if (!findNode(before.id) && !isStored(before.id)) showUnstored(before, project);
  startEdit(before.id, field, { takesFocus: !isTyping() && !isAnythingOpen() });
}

/** Keeps what was typed, as one step that can be taken back. What the disk doesn't take is there to be typed on. */
export function endEdit(): void {
  if (!marks.edit) return;
  autosave.cancel();
  const typed = fieldOf()?.value;
  store();
  const { before, project, field } = marks.edit;
  marks.edit = null;
  void whenKept().then((isKept) => {
    const isLost = !isKept && typed !== undefined && typed.trim() !== before[field].trim();
    if (isKept) unkept.delete(placeOf(before.id, field));
    if (isLost) unkept.set(placeOf(before.id, field), { before, project, field, typed });
    // Nothing was written on a new card that the disk has refused.
    else if (!isStored(before.id)) showStored();
    resumeUnkept();
  });
  const now = findNode(before.id);
  if (now && now[field] !== before[field])
    recordBefore(updateNode(currentNodes(), before.id, { [field]: before[field] }));
  draw();
}

/** The caret stands at the end, unless `caret` says where. The title of a new card is selected whole. */
export function startEdit(
  id: string,
  name: Edit['field'],
  { caret = Infinity, isNew = false, takesFocus = true } = {},
): void {
  endEdit();
  const refused = unkept.get(placeOf(id, name));
  unkept.delete(placeOf(id, name));
  const before = findNode(id);
  const project = currentProject();
  if (!before || !project || (name === 'content' && (before.collapsed || before.type !== 'text'))) return;
  marks.edit = { field: name, before, project, isNew, seen: before[name] };
  draw();
  const field = fieldOf();
  if (!field) return;
  if (refused) field.value = refused.typed;
  if (takesFocus) field.focus({ preventScroll: true });
  showEdit();
  const end = Math.min(caret, field.value.length);
  field.setSelectionRange(isNew ? 0 : end, end);
  field.addEventListener('input', () => autosave.soon());
  field.addEventListener('blur', endEdit, { once: true });
  onEnter(field, () => field.blur());
  (field as HTMLElement).addEventListener('keydown', (event) => {
    if (event.key === 'Escape' && !isComposing(event)) field.blur();
    event.stopPropagation();
  });
}
