/*
 * Stores what the user says about themselves. The nickname has a key of its own, while the
 * personality type and other details share `userData`. Each handler refuses input with nothing to
 * store.
 */
import { Store } from '../../../../shell/store/page/store';
import type { UserData } from '../../../../shell/store/shared/records';
import { isPresent, Refusal, trimmedText } from '../../shared/fields';
import { profileChanges } from '../../shared/profile-changes';
import type { HandlersOf } from './handler';

function saveUser(changes: Partial<UserData>): void {
  // Merges into the stored record, because saving replaces the whole value and would otherwise
  // drop the other details.
  void Store.save('userData', { ...Store.load('userData'), ...changes });
}

// The profile page follows the stored values by itself.
export const profileHandlers: HandlersOf<'set_mbti' | 'set_nickname' | 'set_user_profile'> = {
  set_mbti({ mbti }) {
    if (!isPresent(mbti)) throw new Refusal('没说是哪种类型');
    saveUser({ mbti: trimmedText(mbti) });
  },
  set_nickname({ nickname }) {
    if (!isPresent(nickname)) throw new Refusal('没说怎么称呼你');
    void Store.save('userName', trimmedText(nickname));
  },
  set_user_profile(action) {
    const changes = profileChanges(action);
    // Without this check an action with no usable field would count as done.
    if (Object.keys(changes).length === 0) throw new Refusal('没有能记下的资料');
    saveUser(changes);
  },
};
