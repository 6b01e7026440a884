import { localDateStr } from '../../../base/data/shared/dates';
import { changesSince } from '../../../base/data/shared/objects';
import { byId } from '../../../base/dom/page/elements';
import { holdsUnread } from '../../../base/dom/page/read-fields';
import { modules } from '../../../shell/modules/page/modules';
import { storedUser } from '../../../shell/settings/page/profile';
import { keep, keeping } from '../../../shell/store/page/keep';
import { Dialog } from '../../../shell/ui/page/dialog';
import { calcBMI, positiveNumber } from '../../body/shared/body';
import { addEvent, getProfile, setProfile } from './growth-engine';
import { shownPerson } from './person';

const field = (name: string): HTMLInputElement => byId(`ls-input-${name}`, HTMLInputElement)!;

const dialog = new Dialog('ls-profile-modal');

const readForm = () => {
  const [learning, identity, goal, height, weight] = ['learning', 'identity', 'goal', 'height', 'weight'].map((name) =>
    field(name).value.trim(),
  ) as [string, string, string, string, string];
  return { learning, identity, goal, height, weight };
};
let filledWith: ReturnType<typeof readForm>;

export function openProfileEditor(): void {
  const { identity, goal, health } = shownPerson();
  const { learning } = getProfile();
  for (const [name, value] of Object.entries({
    learning,
    identity,
    goal,
    height: health.height,
    weight: health.weight,
  }))
    field(name).value = String(value ?? '');
  filledWith = readForm();
  dialog.open();
}

export function bindProfileEditor(): void {
  byId('ls-profile-form')?.addEventListener('submit', (event) => {
    event.preventDefault();
    void save();
  });
}

async function save(): Promise<void> {
  if (holdsUnread(dialog.element)) return;
  const typed = readForm();
  const changes = changesSince(filledWith, typed);
  const { kept } = keeping(() => {
    const [height, weight] = [positiveNumber(typed.height), positiveNumber(typed.weight)];
    const { learning, identity, goal } = typed;
    setProfile({ learning, identity, goal, health: { height, weight, bmi: calcBMI(weight, height) } });
    tellOtherPages(changes);
  });
  const hasBody = changes.height || changes.weight;
  if ((await dialog.closeWhen(kept)) && hasBody)
    addEvent('health', `health-${localDateStr()}`, { source: 'profile-edit' });
}

/** What was changed here is also known to the page of body data and to the user's profile. */
function tellOtherPages({ identity, height, weight }: Partial<typeof filledWith>): void {
  const body = modules.ExerciseModule;
  if (height !== undefined) body?.saveBodyStats({ ...body.loadBodyStats(), heightCm: positiveNumber(height) });
  if (positiveNumber(weight)) body?.upsertBodyRecord(localDateStr(), { weight });
  if (identity !== undefined) void keep({ userData: { ...storedUser(), occupation: identity } });
}
