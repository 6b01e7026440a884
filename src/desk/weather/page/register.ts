/*
 * Hooks the weather into the page in two stages. Settings card and detail view are registered at
 * once with imports that run only when called; form, settings and widget start with the
 * `store-ready` event, as they work on stored data.
 */
import { onClick } from '../../../base/dom/page/elements';
import { registerLater } from '../../../shell/modules/page/later';
import { modules } from '../../../shell/modules/page/modules';
import { registerSettingsCards } from '../../../shell/settings/page/cards';
import { openSettingsPage } from '../../../shell/settings/page/pages';
import { Store } from '../../../shell/store/page/store';
import { initCityForm } from './city';
import { followWeatherSettings } from './settings';
import { isCityWanted, renderWeather } from './widget';

export function registerWeather(): void {
  registerSettingsCards({
    page: 'weather',
    load: () => import('./source-card').then(({ refreshWeatherConfigForm }) => refreshWeatherConfigForm),
    words: {
      'settings-province': ['所在地区', '地区、城市、省份、所在地、位置、定位'],
      'settings-weather-source': ['天气数据源', '天气、weather、天气源、和风、open-meteo'],
      'qweather-api-key': ['和风天气 Key', '和风、qweather、天气key'],
    },
  });
  registerLater({
    name: '天气',
    load: () => import('./weather').then(({ registerLateWeather }) => registerLateWeather()),
    opens: ['openWeatherDetail'],
  });
  document.addEventListener('store-ready', startWeather, { once: true });
}

function startWeather(): void {
  initCityForm();
  followWeatherSettings();
  renderWeather();
  // Wrapped, so that no argument of the event is taken for the state that `renderWeather` accepts.
  Store.on('weatherCache', () => renderWeather());
  // Decided at each click: settings while a city is wanted, otherwise the detail view, if it is
  // there.
  onClick('weather-widget', () => (isCityWanted() ? openSettingsPage('weather') : modules.openWeatherDetail?.()));
}
