export type Ms = number; // milliseconds since the epoch
export type Iso = string; // ISO 8601, UTC, with milliseconds and "Z"
export type Day = string; // local "YYYY-MM-DD"
export type Month = string; // local "YYYY-MM"
export type Clock = string; // "HH:MM", 24 hours
