/*
 * Runs the dialog in which the user edits learning, identity, goal, height and weight. Opening
 * fills the form from the person as other pages show them; submitting goes through `save`, which
 * lets the form hand its edit to `store`. That writes the growth profile and passes changed values
 * on to the body data and user records. Only after the form reports success is a health event
 * added.
 */
import { localDateStr } from '../../../base/data/shared/dates';
import { byId } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import { storedUser } from '../../../shell/settings/page/profile';
import { keep } from '../../../shell/store/page/keep';
import type { GrowthProfile } from '../../../shell/store/shared/records';
import { type Edit, plainFields, RecordForm } from '../../../shell/ui/page/record-form';
import { showToast } from '../../../shell/ui/page/toast';
import { calcBMI, positiveNumber } from '../../body/shared/body';
import { addEvent, getProfile, setProfile } from './growth-engine';
import { shownPerson } from './person';

const FIELDS = ['learning', 'identity', 'goal', 'height', 'weight'] as const;
type Texts = Record<(typeof FIELDS)[number], string>;

const form = new RecordForm<GrowthProfile, Texts>({
  id: 'ls-profile-modal',
  keys: ['lifeSimProfile', 'bodyStats', 'userData'],
  // Learning is read from the stored profile, so the field holds what is kept there, whatever
  // `shownPerson` puts in its place.
  find: () => ({ ...shownPerson(), learning: getProfile().learning }),
  texts: { learning: 'line', identity: 'line', goal: 'line' },
  show(person) {
    const { learning, identity, goal, health } = person!;
    return { learning, identity, goal, height: String(health.height ?? ''), weight: String(health.weight ?? '') };
  },
  ...plainFields(FIELDS, (name) => byId(`ls-input-${name}`, HTMLInputElement)!),
});

export const openProfileEditor = (): Promise<boolean> => form.open('me');

export function bindProfileEditor(): void {
  byId('ls-profile-form')?.addEventListener('submit', (event) => {
    event.preventDefault();
    void save();
  });
}

function store({ values, changes }: Edit<GrowthProfile, Texts>): void {
  const profile = getProfile();
  // A field left alone keeps the value stored in the profile, because the form may have been
  // filled from other records that should not be copied in here.
  const { learning = profile.learning, identity = profile.identity, goal = profile.goal } = changes;
  const [height, weight] = [positiveNumber(values.height), positiveNumber(values.weight)];
  // Height and weight are replaced only when edited, yet the BMI is reckoned from both numbers in
  // the form. Changing only the weight therefore still uses the height on display.
  const health = {
    height: changes.height === undefined ? profile.health.height : height,
    weight: changes.weight === undefined ? profile.health.weight : weight,
    bmi: calcBMI(weight, height),
  };
  const texts = { learning: learning.trim(), identity: identity.trim(), goal: goal.trim() };
  setProfile({ ...profile, ...texts, health });
  tellOtherPages(changes);
}

async function save(): Promise<void> {
  // `form.save` answers only whether it saved, so the callback keeps the changes for the steps
  // after it.
  let changed: Partial<Texts> = {};
  const isSaved = await form.save((edit) => {
    changed = edit.changes;
    store(edit);
  }, '');
  if (!isSaved) return;
  // A cleared field is an empty string and earns nothing. The id holds the date, so height and
  // weight changed together are one behaviour of that day.
  if (changed.height || changed.weight) addEvent('health', `health-${localDateStr()}`, { source: 'profile-edit' });
  if (changed.weight === '' && shownPerson().health.weight)
    showToast('体重还在：它来自「运动」里最近的一次记录，删掉那条就没有了', 'info');
}

/** What was changed here is also known to the page of body data and to the user's profile. */
function tellOtherPages({ identity, height, weight }: Partial<Texts>): void {
  const body = modules.ExerciseModule;
  // Undefined means untouched, while an empty string is a cleared height and is passed on too. A
  // cleared weight, by contrast, writes no body record below.
  if (height !== undefined) body?.saveBodyStats({ ...body.loadBodyStats(), heightCm: positiveNumber(height) });
  if (positiveNumber(weight)) body?.upsertBodyRecord(localDateStr(), { weight });
  if (identity !== undefined) void keep({ userData: { ...storedUser(), occupation: identity.trim() } });
}
