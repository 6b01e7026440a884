/** The answer, unless it takes too long: then it rejects with "超时". What was asked goes on. */
export function within<T>(limitMs: number, answer: T | Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('超时')), limitMs);
    Promise.resolve(answer)
      .then(resolve, reject)
      .finally(() => clearTimeout(timer));
  });
}
