/** Another computer that gets a body or a file. Plain downloads have none, nor has what stays on this one. */
export interface Receiver {
  /** "*" for one that can't be read. */
  host: string;
  /** Something there is deleted. */
  deletes?: boolean;
}

export const receiverAt = (address: string): Receiver => ({
  host: URL.canParse(address) ? new URL(address).hostname : '*',
});
