/** What the page's scripts hand each other. The build makes `lorwenScripts.load` of each `import()`. */
declare global {
  var lorwenScripts: {
    load: typeof loadScript;
    /** For each part that comes later its file, after those that it needs. */
    files: Readonly<Record<string, readonly string[]>>;
    /** What each part that has run holds, by its file. */
    modules: Record<string, object>;
  };
}

const running = new Map<string, Promise<void>>();

function run(file: string): Promise<void> {
  const known = running.get(file);
  if (known) return known;
  const script = Object.assign(document.createElement('script'), { src: file, async: false });
  const ran = new Promise<void>((done, fail) => {
    script.onload = () => done();
    script.onerror = () => {
      running.delete(file);
      fail(new Error(`${file} cannot be loaded`));
    };
  });
  running.set(file, ran);
  document.head.append(script);
  return ran;
}

/** Scripts that aren't `async` run in the order in which they were added. */
export async function loadScript(name: string): Promise<object> {
  const { files, modules } = lorwenScripts;
  await Promise.all(files[name]!.map(run));
  return modules[name]!;
}
