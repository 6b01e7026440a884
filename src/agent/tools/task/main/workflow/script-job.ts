import type { MessagePort } from 'node:worker_threads';
import type { QuickJSContext, QuickJSHandle } from 'quickjs-emscripten';
import { recordOf } from '../../../../../base/data/shared/objects';
import { PRELUDE } from './script-prelude';

/** Node has it; its types don't tell. */
declare const WebAssembly: { Memory: new (pages: { initial: number; maximum: number }) => never };

const MAX_MEMORY_PAGES = 1024; // of 64 KiB
const FIRST_MEMORY_PAGES = 256; // the engine needs them to start
const MAX_STACK_BYTES = 256 * 1024;
/** A loop that asks or reports without end would flood the application. In characters, each message costs some more. */
const MAX_SENT = 5_000_000;
const MESSAGE_COST = 2000;
const MAX_RESULT = 102_400; // characters of JSON text

interface ScriptJob {
  source: string;
  name: string;
  args: unknown;
  /** Takes the script's requests, and brings the answers. */
  port: MessagePort;
}

/** `isWhole`: it has waited for all that it began. `broken`: the script can't be read, so nothing of it has run. */
export type ScriptEnd = { result: unknown; isWhole: boolean } | { error: string } | { broken: string };

/**
 * Runs a script that a model wrote in an engine of its own, which knows neither files nor network nor this program.
 * Only texts cross. Whoever calls ends the thread, also that of a script that never waits.
 */
export async function runScript({ source, name, args, port }: ScriptJob): Promise<ScriptEnd> {
  const vm = await newEngine();
  const compiled = compile(vm, { source, name });
  if (compiled.error) return { broken: String(recordOf(vm.dump(compiled.error)).message) };

  return new Promise((resolve, reject) => {
    let left = MAX_SENT;
    const send = vm.newFunction('send', (json) => {
      const text = vm.getString(json);
      left -= text.length + MESSAGE_COST;
      if (left > 0) port.postMessage(text);
      return left > 0 ? vm.true : vm.false;
    });
    const done = vm.newFunction('done', (isResult, text, isWhole) => {
      const said = vm.getString(text);
      resolve(vm.dump(isResult) ? { result: safeResult(said), isWhole: vm.dump(isWhole) } : { error: said });
    });
    const enter = (target: QuickJSHandle, method: string, argument: QuickJSHandle): void => {
      try {
        vm.unwrapResult(vm.callMethod(target, method, [argument]));
        vm.runtime.executePendingJobs();
        vm.unwrapResult(vm.callMethod(target, 'rest', []));
      } catch (error) {
        reject(error);
      }
    };
    const argsJson = vm.newString(JSON.stringify(args));
    const prelude = vm.unwrapResult(vm.evalCode(PRELUDE, 'workflow'));
    const primitives = vm.unwrapResult(vm.callFunction(prelude, vm.undefined, send, done, argsJson));
    port.on('message', (json: string) => enter(primitives, 'answer', vm.newString(json)));
    enter(primitives, 'run', compiled.value);
  });
}

/** A script as models write it into a reply. */
const FENCED = /^\s*```\w*\n(.*)\n\s*```\s*$/s;

/**
 * A single expression gives its value, also without "return", and so does the last statement of a script that neither
 * waits nor returns, such as "main();". Models write functions, too, and expect them to run.
 */
function compile(vm: QuickJSContext, { source: written, name }: Pick<ScriptJob, 'source' | 'name'>) {
  const source = FENCED.exec(written)?.[1] ?? written;
  const bodyOf = (body: string) =>
    vm.evalCode(
      `(async function (agent, parallel, pipeline, log, phase, args, console) { 'use strict'; ${body}\n})`,
      `workflow-${name}`,
    );
  const expression = source.replace(/[;\s]+$/, '');
  const asValue = bodyOf(`return ((value) => (typeof value === 'function' ? value() : value))((${expression}\n))`);
  if (!asValue.error) return asValue;
  const plain = vm.evalCode(source, name, { compileOnly: true, strict: true });
  return bodyOf(plain.error ? source : `return eval(${JSON.stringify(source)})`);
}

/** A job: why a script can't be read, or null. Nothing of it runs. */
export async function scriptFault(script: Pick<ScriptJob, 'source' | 'name'>): Promise<string | null> {
  const vm = await newEngine();
  const { error } = compile(vm, script);
  return error ? String(recordOf(vm.dump(error)).message) : null;
}

async function newEngine(): Promise<QuickJSContext> {
  const { DefaultIntrinsics, newQuickJSWASMModuleFromVariant, newVariant, RELEASE_SYNC } = await import(
    'quickjs-emscripten'
  );
  const wasmMemory = new WebAssembly.Memory({ initial: FIRST_MEMORY_PAGES, maximum: MAX_MEMORY_PAGES });
  const engine = await newQuickJSWASMModuleFromVariant(newVariant(RELEASE_SYNC, { wasmMemory }));
  const runtime = engine.newRuntime({ maxStackSizeBytes: MAX_STACK_BYTES });
  return runtime.newContext({ intrinsics: { ...DefaultIntrinsics, TypedArrays: false } });
}

/** What a script returned, from its JSON text; a very long one stays a text. */
export function safeResult(json: string): unknown {
  return json.length > MAX_RESULT ? `${json.slice(0, MAX_RESULT)}\n...[结果超长，截断]...` : JSON.parse(json);
}
