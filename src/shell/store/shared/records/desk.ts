import type { Day, Ms } from './common';

export interface LearningStreakState {
  current?: number; // days
  best?: number; // days
  lastActiveDate?: Day | '';
  lastRewardDate?: Day | '';
  former?: { current: number; lastActiveDate: Day | '' }; // the streak before, which goes on if this one began with a wrong clock
}
export interface WeatherCache {
  source?: WeatherRecord['source'];
  standsIn?: 'qweather'; // which refused the user's key: asked again when the record is old
  data?: WeatherRecord;
  ts?: Ms;
}
export type Reading = number | '--'; // "--": not delivered
export interface WeatherRecord {
  source: 'open-meteo' | 'qweather';
  code: Reading;
  desc: string;
  icon: string;
  temp: Reading; // °C, whole
  humidity: Reading; // %
  wind: Reading; // km/h
  apparent_temp: Reading; // °C, whole
  wind_direction: Reading; // degrees
  wind_dir: string;
  cloud_cover: Reading; // %
  pressure: Reading; // hPa
  vis: Reading; // km
  precip: Reading; // mm
  sunrise: string; // local date-time or "HH:mm", or "--"
  sunset?: string;
  city: string;
  forecast: ForecastDay[]; // from tomorrow on, 14 or 6
  hourly: ForecastHour[]; // at most 24, from this hour on
}
export interface ForecastDay {
  date: Day;
  icon: string;
  desc: string;
  max: Reading; // °C, whole
  min: Reading;
  uv_index: Reading;
}
export interface ForecastHour {
  time: string; // "HH:00", of the place
  date_label: '明天' | '';
  temp: Reading; // °C, whole
  icon: string;
  desc: string;
  visibility: Reading; // km
  uv_index: Reading;
  dew_point: Reading; // °C
  precipitation_probability: number; // %
}
export interface wmProject {
  id: string; // "wmproj_" ms "_" r4
  name: string;
  nodes: wmNode[]; // in drawing order
  viewport: { x: number; y: number; zoom: number }; // screen pixels; 0.1 to 3
  createdAt: Ms;
  updatedAt: Ms;
  pinned?: boolean;
  archived?: boolean;
}
export interface wmNode {
  // lengths in canvas units
  id: string; // "wmnode_" ms "_" r4
  type: 'text' | 'image' | 'file';
  title: string;
  content: string; // text; image: "wmasset://" + asset name, or a data URL; file: path of the first file
  x: number;
  y: number;
  width: number;
  height: number;
  collapsed: boolean;
  connections: wmConnection[]; // outgoing; old data: bare node ids
  createdAt: Ms;
  contents?: Partial<Record<wmNode['type'], string>>; // what stood on it while it was of other types
  color?: 'red' | 'orange' | 'yellow' | 'green' | 'blue' | 'purple';
  files?: { path: string; name: string }[]; // at most 10
  isFolder?: boolean; // unread
}
export interface wmConnection {
  nodeId: string; // never its own
  fromPort: Port;
  toPort: Port;
}
export type Port = 'top' | 'right' | 'bottom' | 'left';
