import { byId, el } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import { storedUser } from '../../../shell/settings/page/profile';
import { Store } from '../../../shell/store/page/store';
import { CHINA_CITIES, findPlace, placeName, provincesInOrder } from '../shared/cities';

export function initCityForm(): void {
  const province = byId('settings-province', HTMLSelectElement);
  const city = byId('settings-city', HTMLSelectElement);
  const district = byId('settings-district', HTMLSelectElement);
  if (!province || !city || !district) return;

  const showDistrict = (): void => fill(district, city.value ? '无需细化' : '选择区/县', city.value ? [] : null);
  const showPlaces = (): void => {
    fill(city, '选择市/区', CHINA_CITIES[province.value] ?? null);
    showDistrict();
  };
  const restore = (): void => {
    const stored = findPlace(storedUser().city ?? '');
    province.value = stored?.province ?? '';
    showPlaces();
    city.value = stored?.place ?? '';
    showDistrict();
  };

  fill(province, '选择省/直辖市', provincesInOrder());
  restore();
  province.addEventListener('change', () => {
    showPlaces();
    saveCity(placeName(province.value, city.value));
  });
  city.addEventListener('change', () => {
    showDistrict();
    saveCity(placeName(province.value, city.value));
  });
  // The chat and the phone may choose another city.
  Store.on('userData', () => {
    if ((storedUser().city ?? '') !== placeName(province.value, city.value)) restore();
  });
}

/** A first option without a value, then the names; null: nothing to choose yet. */
function fill(select: HTMLSelectElement, first: string, names: readonly string[] | null): void {
  select.replaceChildren(el('option', { value: '' }, first), ...(names ?? []).map((name) => el('option', {}, name)));
  select.disabled = names === null;
}

function saveCity(name: string): void {
  const user = storedUser();
  if (name === (user.city ?? '')) return;
  void Store.save('userData', { ...user, city: name });
  void Store.invalidate('weatherCache');
  void modules.refreshWeather?.();
  modules.updateWelcomeData?.();
}
