/*
 * Draws the profile on the home page: avatar, name, type, signature, user id, open goals, check-in
 * streak and the worn achievement. Each function reads the store or a module afresh and writes
 * into elements with fixed ids, so it can be called again after any change. Modules that are not
 * there yet lead to an empty id or an untouched badge, which a later call fills in.
 */
import { byId, setText } from '../../../base/dom/page/elements';
import { checkInDay, checkinStreak } from '../../../life/calendar/shared/check-ins';
import { modules } from '../../../shell/modules/page/modules';
import { storedUser } from '../../../shell/settings/page/profile';
import { Store } from '../../../shell/store/page/store';
import { isValidImageDataUrl } from '../../../shell/ui/page/images';
import { studyCard } from '../shared/overview';
import { rollTo } from './roll-to';
import { showSignature } from './signature';

const NO_AVATAR = '🐾';
const NO_NAME = '朋友';
const NO_TYPE = 'MBTI';

/**
 * An empty name is replaced as well as a missing one.
 */
export const shownName = (): string => Store.load('userName') || NO_NAME;

/** A picture from elsewhere would tell its server of every start: only those that are stored here are shown. */
function showAvatar(id: string, avatar: string): void {
  const element = byId(id);
  // Skips setting a long data URL again when nothing has changed. On the first call the mark is
  // undefined, which differs from the empty string, so the paw is drawn even without a picture.
  if (!element || element.dataset.avatar === avatar) return;
  element.dataset.avatar = avatar;
  // An empty avatar also clears the picture that was there before.
  element.style.backgroundImage = avatar && `url("${avatar}")`;
  element.textContent = avatar ? '' : NO_AVATAR;
}

export function loadUserData(): void {
  const { avatar, mbti, signature } = storedUser();
  for (const id of ['profile-avatar', 'navbar-avatar-img']) showAvatar(id, isValidImageDataUrl(avatar) ? avatar : '');
  setText('profile-name', shownName());
  setText('mbti-personality', mbti || NO_TYPE);
  showSignature(signature ?? '');
  const userId = modules.UserID?.getId?.() ?? '';
  setText('user-id-display', userId);
  // Without an id the whole badge goes, not only its text.
  byId('user-id-badge')?.toggleAttribute('hidden', !userId);
}

export function showOpenGoals(): void {
  setText('completed-goals', String(studyCard(Store.load('studyGoals', [])).value));
}

export function showCheckinStreak(): void {
  const checkIns = Store.load('checkInData', {});
  // The streak and the button use the same day, so they cannot disagree about whether it is done.
  const today = checkInDay(checkIns, Store.load('moodRecords') ?? []);
  rollTo('consecutive-checkin', checkinStreak(checkIns, today));
  // The presence of the day counts, whatever its value: true and repaired are both checked in.
  const isDone = today in checkIns;
  setText('mood-checkin-btn', isDone ? '已签到' : '签到');
  byId('mood-checkin-btn')?.classList.toggle('btn-primary', !isDone);
}

/** The first of the achievements that the user wears, and how many more there are. */
export function renderProfileBadge(): void {
  const badge = byId('profile-badge');
  const more = byId('profile-badge-more');
  if (!badge || !more || !modules.ChallengeStore) return;
  // The filter makes a new array, so sorting leaves the order of the store alone. A missing order
  // counts as 0 and comes first.
  const worn = modules.ChallengeStore.getAchievements()
    .filter(({ equipped }) => equipped)
    .sort((one, other) => (one.equippedOrder || 0) - (other.equippedOrder || 0));
  const [first] = worn;
  badge.hidden = !first;
  badge.textContent = '🏅';
  // Falls back to a general title when nothing is worn or the definition is not found.
  badge.title = (first && modules.ChallengeDefinitions?.getAchievementDef(first.definitionId)?.name) || '成就';
  // Three worn achievements show one badge and +2. With one or none the counter is hidden,
  // whatever its text says.
  more.hidden = worn.length < 2;
  more.textContent = `+${worn.length - 1}`;
}
