import { join } from 'node:path';
import { errorMessage } from '../../../base/data/shared/objects';
import { crashReporter } from './crashes';
import { createLog, entryText, type Log, LogFile } from './log';

/**
 * The log of a whole process: its console's warnings and errors join the file, and so do failures that nobody caught.
 * Called once, before anything else can fail.
 */
export function startProcessLog(userData: string): Log {
  const file = new LogFile(join(userData, 'logs', 'agent.log'));
  // Takes the console's own functions before they are replaced, so that nothing is written twice.
  const log = createLog(file);
  const terminalError = console.error.bind(console);
  captureConsole(file);

  const reportProcessCrash = crashReporter(log, terminalError);
  process.on('uncaughtException', (error) => reportProcessCrash('uncaughtException', error));
  process.on('unhandledRejection', (reason) => reportProcessCrash('unhandledRejection', reason));
  // The terminal may be closed before the application.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});
  return log;
}

function captureConsole(file: LogFile): void {
  for (const level of ['warn', 'error'] as const) {
    const show = console[level].bind(console);
    console[level] = (...args: unknown[]) => {
      show(...args);
      try {
        file.append(level, entryText(level, '[console]', args.length === 1 ? args[0] : args));
      } catch (error) {
        show('[main] 被吞掉的异常:', errorMessage(error));
      }
    };
  }
}
