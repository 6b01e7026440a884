import { localDateStr } from '../../../base/data/shared/dates';
import { byId } from '../../../base/dom/page/elements';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { GrowthProfile } from '../../../shell/store/shared/records';
import { Dialog } from '../../../shell/ui/page/dialog';
import { calcBMI, positiveNumber } from '../../body/shared/body';
import { addEvent, getProfile, setProfile } from './growth-engine';

const field = (name: string): HTMLInputElement => byId(`ls-input-${name}`, HTMLInputElement)!;

const dialog = new Dialog('ls-profile-modal');

/** Draws the profile where the editor was opened. */
let redraw = (): void => {};

export function openProfileEditor(draw: () => void): void {
  redraw = draw;
  const { learning, identity, goal, health } = getProfile();
  for (const [name, value] of Object.entries({
    learning,
    identity,
    goal,
    height: health.height,
    weight: health.weight,
  }))
    field(name).value = String(value ?? '');
  dialog.open();
}

export function bindProfileEditor(): void {
  Store.on('lifeSimProfile', () => redraw());
  byId('ls-profile-form')?.addEventListener('submit', (event) => {
    event.preventDefault();
    void save();
  });
}

async function save(): Promise<void> {
  const text = (name: string): string => field(name).value.trim();
  const health = healthOf(text('height'), text('weight'));
  const profile = { learning: text('learning'), identity: text('identity'), goal: text('goal'), health };
  const isKept = await dialog.closeWhen(keeping(() => setProfile(profile)).kept);
  if (isKept && (health.height || health.weight))
    addEvent('health', `health-${localDateStr()}`, { source: 'profile-edit' });
}

/** cm and kg; nothing for what is empty or no size. */
function healthOf(heightText: string, weightText: string): GrowthProfile['health'] {
  const height = positiveNumber(heightText);
  const weight = positiveNumber(weightText);
  return { height, weight, bmi: calcBMI(weight, height) };
}
