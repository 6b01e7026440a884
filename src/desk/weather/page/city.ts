/*
 * Ties the province, city and district selects of the settings to the stored user. A choice
 * refills the lists below it and is saved; a change of the stored user made elsewhere is read back
 * into the selects.
 */
import { byId, el } from '../../../base/dom/page/elements';
import { storedUser } from '../../../shell/settings/page/profile';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import { CHINA_CITIES, placeName, placeOfUser, provincesInOrder } from '../shared/cities';

export function initCityForm(): void {
  const province = byId('settings-province', HTMLSelectElement);
  const city = byId('settings-city', HTMLSelectElement);
  const district = byId('settings-district', HTMLSelectElement);
  if (!province || !city || !district) return;

  // With a city chosen the district list is enabled but holds only its first option; without one
  // it is disabled.
  const showDistrict = (): void => fill(district, city.value ? '无需细化' : '选择区/县', city.value ? [] : null);
  const showPlaces = (): void => {
    fill(city, '选择市/区', CHINA_CITIES[province.value] ?? null);
    showDistrict();
  };
  const restore = (): void => {
    const stored = placeOfUser(storedUser());
    province.value = stored?.province ?? '';
    // The city's options must exist before its value is set, or nothing would be selected. The
    // district then follows the restored city.
    showPlaces();
    city.value = stored?.place ?? '';
    showDistrict();
  };

  fill(province, '选择省/直辖市', provincesInOrder());
  restore();
  province.addEventListener('change', () => {
    showPlaces();
    saveCity(province.value, city.value);
  });
  city.addEventListener('change', () => {
    showDistrict();
    saveCity(province.value, city.value);
  });
  // The chat and the phone may choose another city.
  Store.on('userData', () => {
    // Rebuilds the lists only if the stored place differs from the one selected.
    const stored = placeOfUser(storedUser());
    if ((stored?.province ?? '') !== province.value || (stored?.place ?? '') !== city.value) restore();
  });
}

/** A first option without a value, then the names; null: nothing to choose yet. */
function fill(select: HTMLSelectElement, first: string, names: readonly string[] | null): void {
  select.replaceChildren(el('option', { value: '' }, first), ...(names ?? []).map((name) => el('option', {}, name)));
  select.disabled = names === null;
}

function saveCity(province: string, place: string): void {
  const user = storedUser();
  const city = placeName(province, place);
  // Nothing is written when name and province are both stored already.
  if (city === (user.city ?? '') && placeOfUser(user)?.province === province) return;
  void keep({ userData: { ...user, city, cityProvince: { city, province } } });
}
