import { publish } from '../../../shell/modules/page/modules';
import { openWeatherDetail, registerWeatherDetail } from './detail/detail';
import { refreshWeather } from './refresh';

export function registerLateWeather(): void {
  publish('refreshWeather', refreshWeather);
  publish('openWeatherDetail', openWeatherDetail);
  registerWeatherDetail();
  void refreshWeather();
}
