import { bridge } from '../../bridge/page/bridge';
import type { InvokeChannels } from '../../bridge/shared/channels';

type Entry = Parameters<InvokeChannels['agent-log']>[0];

/** So many failures in a row, and the page stops trying until it is loaded again. */
const MAX_FAILURES = 5;

/** The window has no console that a user sees: what goes wrong in its page is written into the application's log. */
export function registerPageLog(): void {
  if (bridge) forwardErrors((entry) => bridge!.ipc.invoke('agent-log', entry));
}

export function forwardErrors(send: (entry: Entry) => Promise<unknown>): void {
  let failures = 0;
  let isPreparing = false;
  const showWarning = console.warn.bind(console);

  const forward = (prepare: () => Entry): void => {
    // What is logged while an entry is made would lead to the next one, without end.
    if (isPreparing || failures >= MAX_FAILURES) return;
    isPreparing = true;
    try {
      void send(prepare()).then(
        () => {
          failures = 0;
        },
        () => {
          failures++;
        },
      );
    } catch (error) {
      showWarning('[agent] 被吞掉的异常:', error);
    } finally {
      isPreparing = false;
    }
  };

  for (const level of ['error', 'warn'] as const) {
    const show = console[level].bind(console);
    console[level] = (...args: unknown[]) => {
      show(...args);
      forward(() => ({ level, ...contentOf(args) }));
    };
  }
  window.addEventListener('error', ({ message, filename, lineno, colno, error }) =>
    forward(() => ({
      level: 'error',
      message: `未捕获异常: ${message || ''}`,
      data: { filename, lineno, colno, stack: error?.stack },
    })),
  );
  window.addEventListener('unhandledrejection', ({ reason }) =>
    forward(() => ({
      level: 'error',
      message: `未处理的 Promise 拒绝: ${reason?.message || String(reason)}`,
      data: reason?.stack,
    })),
  );
}

function contentOf([first, ...others]: unknown[]): Pick<Entry, 'message' | 'data'> {
  const said = (first as { message?: unknown } | null | undefined)?.message;
  const message = typeof first === 'string' ? first : typeof said === 'string' && said ? said : '[object]';
  const data = others.length > 0 ? others : typeof first === 'string' ? undefined : first;
  return { message, data: data == null ? undefined : plain(data) };
}

/** As the bridge can carry it. Errors would lose all they say. */
const plain = (data: unknown): unknown =>
  JSON.parse(
    JSON.stringify(data, (_, value) =>
      value instanceof Error ? { message: value.message, stack: value.stack } : value,
    ),
  );
