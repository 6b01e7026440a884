/**
 * Gives a script what it may use, inside its own engine. Only JSON texts go in and out: `send` hands a request over and
 * says whether it was taken, `done` the end.
 */
export const PRELUDE = `
(send, done, argsJson) => {
  'use strict';
  delete globalThis.globalThis;
  const calls = new Map();
  let lastId = 0;
  /** What the script has returned, and whether it has waited for all that it began. */
  let returned;
  const tell = (type, text) => void send(JSON.stringify({ type, text }));

  const agent = (asked, given) =>
    new Promise((resolve, reject) => {
      const { prompt, ...more } = typeof asked === 'object' && asked !== null ? asked : { prompt: asked };
      const text = typeof prompt === 'string' || typeof prompt === 'number' ? String(prompt).trim() : '';
      if (!text) throw new Error('agent 需要一段写给子代理的文字，如 agent("任务") 或 agent({ prompt: "任务" })');
      if (typeof given !== 'object' && given !== undefined)
        throw new Error('agent 只有一段文字，后面可以跟 { label: "名称" } 这样的对象：要说的都写进那一段文字');
      if (text.includes('[object Promise]')) throw new Error('写给子代理的文字里有还没等到的结果，前面少了 await');
      const id = ++lastId;
      calls.set(id, { resolve, reject });
      const options = { ...more, ...given };
      if (!send(JSON.stringify({ type: 'agent', id, text, options }))) throw new Error('workflow 脚本发出的内容太多');
    });
  const parallel = async (works) => {
    const isWork = (work) => typeof work === 'function' || typeof work?.then === 'function';
    if (!Array.isArray(works) || (works.length > 0 && !works.some(isWork)))
      throw new Error('parallel 需要函数数组，如 [() => agent("任务1"), () => agent("任务2")]');
    return Promise.all(works.map(async (work) => (typeof work === 'function' ? work() : work)));
  };
  const pipeline = async (items, ...stages) => {
    if (!Array.isArray(items)) throw new Error('pipeline 需要 items 数组');
    if (stages.length === 0) throw new Error('pipeline 至少需要一个 stage');
    const results = [];
    for (const [index, item] of items.entries()) {
      let value = await item;
      for (const stage of stages) value = await stage(value, item, index);
      results.push(value);
    }
    return results;
  };
  const phase = (title) => tell('phase', String(title));
  const shown = (part) => (typeof part === 'object' && part !== null && !(part instanceof Error) ? jsonOf(part) : String(part));
  const log = (message) => tell('log', shown(message));
  const say = (...parts) => tell('console', parts.map(shown).join(' '));
  const console = { log: say, info: say, warn: say, error: say, debug: say };

  /** JSON knows neither these nor what is in them. */
  const plain = (_name, value) => {
    if (value instanceof Map) return Object.fromEntries(value);
    if (value instanceof Set) return [...value];
    return value instanceof Error ? value.message : value;
  };
  const jsonOf = (value) => {
    if (value === undefined || value === null) return 'null';
    if (typeof value === 'function') return '"[function]"';
    try {
      return JSON.stringify(value, plain) ?? JSON.stringify(String(value));
    } catch {
      return JSON.stringify(String(value));
    }
  };
  return {
    answer(json) {
      const { id, text, error } = JSON.parse(json);
      const call = calls.get(id);
      calls.delete(id);
      if (error === undefined) call.resolve(text);
      else call.reject(new Error(error));
    },
    async run(script) {
      try {
        const value = await script(agent, parallel, pipeline, log, phase, JSON.parse(argsJson), console);
        returned = { value, isWhole: calls.size === 0 };
      } catch (error) {
        done(false, String(error?.message ?? error));
      }
    },
    /** Nothing goes on by itself any more. The script is over once it waits for no sub-agent either. */
    rest() {
      if (returned && calls.size === 0) done(true, jsonOf(returned.value), returned.isWhole);
    },
  };
}`;
