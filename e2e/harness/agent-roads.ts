// Two roads behind the Agent's page: the real engine with a scripted model, and recorded events in the engine's place.
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import { type Answer, type ModelRequest, startModelServer } from '../../testing/servers/chat-model';
import { begin, call, finish, type Recorded, turn } from '../recordings/agent';
import type { AppOptions } from './app';
import { RecordedAgent } from './recorded-agent';

/** What a task does next. */
export type Step = { asks: string; options: string[] } | { writes: string; content: string } | { says: string };

/**
 * Lets the same test run against either engine: it names a topic and a step, and the road brings
 * the step about.
 */
export interface Road {
  /** Of a model service; it also reads pictures. */
  url: string;
  options: Pick<AppOptions, 'engine'>;
  /** The task whose prompt holds `topic` takes a step, as soon as it is there. */
  does(topic: string, step: Step): Promise<void>;
  /** The application has ended. */
  quit(): void;
  close(): Promise<void>;
}

const answerOf = (step: Step): Answer => {
  if ('says' in step) return { text: [step.says] };
  if ('asks' in step) return { calls: [{ name: 'ask_user', args: { question: step.asks, options: step.options } }] };
  return { calls: [{ name: 'file_write', args: { file_path: step.writes, content: step.content } }] };
};

/** What the user has asked for last. */
function topicText({ body }: ModelRequest): string {
  // Through JSON a topic is found whether the content is plain text or a list of parts. A topic
  // with quotes or line breaks would be escaped there and not match.
  return JSON.stringify(body.messages.findLast(({ role }) => role === 'user')?.content);
}

/**
 * Holds every model request that brings tools open until `does` answers it, so the real engine
 * stands still between two steps of a test.
 */
export async function realRoad(): Promise<Road> {
  const server = await startModelServer();
  const waiting: { text: string; answer: (answer: Answer) => void }[] = [];
  server.answer((request) => {
    // Pictures and the memory's questions come without tools.
    if (!request.body.tools) return { text: ['一张发票'] };
    return new Promise<Answer>((answer) => waiting.push({ text: topicText(request), answer }));
  });
  return {
    url: server.url,
    options: {},
    async does(topic, step) {
      const find = () => waiting.findIndex(({ text }) => text.includes(topic));
      // `find` gives -1 until the engine has sent its request, so a step may be given before the
      // task has come that far.
      await expect.poll(find, { message: `the model is asked about ${topic}` }).toBeGreaterThanOrEqual(0);
      // Searched again, as the list may have changed since the poll. Taking the entry out means
      // that each request is answered once; the next step on this topic waits for the engine's
      // next request.
      waiting.splice(find(), 1)[0]!.answer(answerOf(step));
    },
    // Forgets the open requests without answering them.
    quit: () => void waiting.splice(0),
    close: () => server.close(),
  };
}

/**
 * Plays events where the engine would work, but really writes the files into `folder`, so that
 * tests can look at them and rewind them.
 */
export async function recordedRoad(folder: string): Promise<Road> {
  const server = await startModelServer({ text: ['一张发票'] });
  const agent = new RecordedAgent();
  // Requests whose opening events were played; a task of several steps gets them only before its
  // first.
  const begun = new Set<object>();
  const written: string[] = [];
  let cards = 0;

  /** false: refused, or the task was stopped. */
  async function ask(taskId: string, card: Partial<Recorded>): Promise<boolean> {
    const confirmId = `card_${++cards}`;
    const shown = { type: 'confirm_request', riskLevel: 'medium', reason: '会修改或创建文件', confirmId, ...card };
    agent.play([shown as Recorded], taskId);
    const answer = () => agent.answers.find((given) => given.confirmId === confirmId);
    // A stopped task leaves the running ones without an answer to its card, and the poll ends then
    // too. The answer is then `undefined`, which counts as refused below.
    await expect.poll(() => answer() !== undefined || !agent.taskIds.includes(taskId)).toBe(true);
    return answer()?.confirmed === true;
  }
  return {
    url: server.url,
    options: {
      engine(context) {
        agent.register(context);
        context.bridge.handle('agent-rewind-files', () => {
          for (const file of written) rmSync(file);
          // `splice(0)` hands over the list and empties it, so a second rewind doesn't try to
          // remove files that are gone.
          return { success: true, filesChanged: written.splice(0) };
        });
      },
    },
    async does(topic, step) {
      // The newest request wins when several running tasks hold the topic; ended tasks don't
      // count.
      const find = () =>
        agent.requests.findLast(
          ({ prompt, startMessageId }) => prompt.includes(topic) && agent.taskIds.includes(startMessageId!),
        );
      await expect.poll(find, { message: `a task about ${topic} is running` }).toBeDefined();
      const request = find()!;
      const taskId = request.startMessageId!;
      if (!begun.has(request)) agent.play([...begin(request.prompt), ...turn(1)], taskId);
      begun.add(request);
      if ('says' in step) {
        agent.play(finish(step.says), taskId);
        agent.end({ result: step.says }, request);
      } else if ('asks' in step) {
        const args = { question: step.asks };
        // The test answers meanwhile.
        void ask(taskId, {
          toolName: 'ask_user',
          category: 'read',
          args,
          askOptions: step.options,
        } as Partial<Recorded>);
      } else {
        const args = { file_path: step.writes, content: step.content };
        // Not awaited, as for a question: the test must be free to answer the card. The file
        // therefore appears some time after `does` has returned, and not at all after a refusal.
        void ask(taskId, { toolName: 'file_write', category: 'write', args } as Partial<Recorded>).then((isAllowed) => {
          if (!isAllowed) return;
          mkdirSync(folder, { recursive: true });
          writeFileSync(join(folder, step.writes), step.content);
          written.push(join(folder, step.writes));
          agent.play(call('file_write', args, { bytes: step.content.length }), taskId);
          agent.archives = [
            { taskId, prompt: request.prompt, messages: [{ role: 'user', content: '' }], workDir: folder },
          ];
        });
      }
    },
    quit: () => agent.quit(),
    close: () => server.close(),
  };
}
