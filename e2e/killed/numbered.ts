/** A record with what every list asks for, and its number as id. */
export function numbered(number: number, content = ''): object {
  const texts = {
    date: '',
    content,
    text: '',
    title: '',
    type: 'task',
    role: 'user',
    timestamp: '',
    actionType: 'diary',
    sourceId: '',
    attribute: 'wisdom',
  };
  return { id: String(number), ...texts, amount: 0, value: 0, item: {} };
}
