/** A part of the prompt. One that fails costs only itself: the message is sent all the same. */
export function guarded(build: () => string): string {
  try {
    return build();
  } catch (error) {
    console.warn('[ai] 被吞掉的异常:', error);
    return '';
  }
}
