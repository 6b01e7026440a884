/*
 * Reads the CLI's output line by line, keeping the text, the count of tool calls and the outcome
 * for the run's report. Replies and tool results are passed on as progress events, and control
 * requests go to the caller. A result frame settles the outcome before the caller is told, since
 * that call closes the CLI's input.
 */
import { type JsonRecord, parseJson, recordOf, recordsOf } from '../../../../../base/data/shared/objects';
import type { ToolContext } from '../../../main/context';

const SUCCESS = 'success';
const MAX_KEPT = 1024 * 1024; // characters of each output

/**
 * Keeps the end, not the beginning, as that is where an error or an answer stands.
 */
export const lastPart = (text: string): string => text.slice(-MAX_KEPT);

export interface StreamOptions {
  onProgress: ToolContext['onProgress'];
  onRequest(frame: JsonRecord): void;
  onResult(): void;
}

/** Reads what the CLI prints, a JSON frame a line, and gathers what the call gives back. */
export class CliStream {
  finalText = '';
  /** Lines that are no frames. */
  plain = '';
  toolCalls = 0;
  hasResult = false;
  isError = false;

  constructor(private readonly options: StreamOptions) {}

  take(line: string): void {
    if (!line.trim()) return;
    const frame = parseJson(line);
    // A line that holds just a number or a string is no frame either and counts as plain output.
    if (frame === null || typeof frame !== 'object') {
      this.plain = lastPart(this.plain + line);
      return;
    }
    // A result without a subtype counts as a success unless `is_error` is true.
    const { type, message, result, subtype = SUCCESS, is_error: isError } = frame as JsonRecord;
    const blocks = recordsOf<JsonRecord>(recordOf(message).content);
    if (type === 'assistant') for (const block of blocks) this.takeReply(block);
    if (type === 'user') for (const block of blocks) this.takeToolResult(block);
    if (type === 'control_request') this.options.onRequest(frame as JsonRecord);
    if (type !== 'result') return;
    const text = typeof result === 'string' ? result : '';
    this.hasResult = true;
    // One that was broken off, or ran out of turns, calls itself no error.
    this.isError = isError === true || subtype !== SUCCESS;
    // The final answer replaces the replies gathered so far; an empty one leaves them as the
    // result.
    if (text) this.finalText = text;
    this.options.onProgress({ type: 'cc_progress', subtype: 'result', text });
    this.options.onResult();
  }

  private takeReply({ type, text, name, input }: JsonRecord): void {
    const { onProgress } = this.options;
    if (type === 'text' && typeof text === 'string') {
      // Text blocks are joined as they come, so a run that breaks off before its result still has
      // something to give back.
      this.finalText = lastPart(this.finalText + text);
      onProgress({ type: 'cc_progress', subtype: 'text', text });
    }
    if (type !== 'tool_use') return;
    this.toolCalls++;
    const args = JSON.stringify(input ?? {});
    onProgress({ type: 'cc_progress', subtype: 'tool_start', toolName: String(name), args });
  }

  private takeToolResult({ type, content, is_error }: JsonRecord): void {
    // User frames may hold other blocks too; those cause no event.
    if (type !== 'tool_result') return;
    this.options.onProgress({
      type: 'cc_progress',
      subtype: 'tool_result',
      toolName: 'claude_tool',
      success: is_error !== true,
      content: typeof content === 'string' ? content : JSON.stringify(content ?? ''),
    });
  }
}
