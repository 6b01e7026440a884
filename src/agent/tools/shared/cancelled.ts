/** The error of a run that somebody has stopped. The page and the host know it by this text. */
export const CANCELLED = '任务已取消';
