/** Said before anybody leaves a page in which something runs. */
export const INTERRUPTS = '还有事情正在进行，现在离开会中断它。';
