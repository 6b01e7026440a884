/** What a request gets, as JSON or as the pieces of its text. */
export interface Answer {
  status: number;
  body: object | Buffer[];
}

export const refuse = (status: number, error: string): Answer => ({ status, body: { error } });
