/** What a request gets, as JSON. */
export interface Answer {
  status: number;
  body: object;
}

export const refuse = (status: number, error: string): Answer => ({ status, body: { error } });
