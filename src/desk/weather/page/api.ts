declare module '../../../shell/modules/page/modules' {
  interface Modules {
    refreshWeather(): Promise<void>; // one at a time: further calls get the running one
    closeWeatherDetail(): void;
    bindWeatherSourceEvents(): void;
    refreshWeatherConfigForm(): void;
  }
}

export {};
