import { registerSettingsCards } from '../../../shell/settings/page/cards';
import { initCityForm } from './city';

export function registerWeather(): void {
  registerSettingsCards({
    page: 'weather',
    words: {
      'settings-province': ['所在地区', '地区、城市、省份、所在地、位置、定位'],
      'settings-weather': ['天气数据源', '天气、weather、天气源、和风、open-meteo'],
      'qweather-api-key': ['和风天气 Key', '和风、qweather、天气key'],
    },
  });
  document.addEventListener('store-ready', initCityForm, { once: true });
}
