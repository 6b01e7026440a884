/*
 * Merges the types of two weather functions into the shared `Modules` interface, without running
 * anything.
 */
import type { openWeatherDetail } from './detail/detail';
import type { refreshWeather } from './refresh';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    refreshWeather: typeof refreshWeather;
    openWeatherDetail: typeof openWeatherDetail;
  }
}
