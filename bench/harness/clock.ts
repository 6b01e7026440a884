/** Milliseconds of a clock that all processes of this computer share. */
export const sharedNow = (): number => Number(process.hrtime.bigint()) / 1e6;
