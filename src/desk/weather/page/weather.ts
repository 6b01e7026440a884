/*
 * Publishes the weather functions to other modules, registers the detail view, and refreshes at
 * once and when the network returns.
 */
import { publish } from '../../../shell/modules/page/modules';
import { openWeatherDetail, registerWeatherDetail } from './detail/detail';
import { refreshOnline, refreshWeather } from './refresh';

export function registerLateWeather(): void {
  publish('refreshWeather', refreshWeather);
  publish('openWeatherDetail', openWeatherDetail);
  registerWeatherDetail();
  window.addEventListener('online', refreshOnline);
  void refreshWeather();
}
