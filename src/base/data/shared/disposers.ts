/** Stops what was started. */
export type Dispose = () => void;
