/** Fixed when the application is built. */
export interface UpdateSettings {
  /** Folder of the manifests, ending with "/". */
  server: string;
  /** The only hosts that any request may reach, with their port if they have one. */
  hosts: string[];
  /** Where a person finds the installer when the manifest cannot be trusted. */
  website: string;
  /** Ed25519 keys, as Base64 of their SPKI DER form: the first checks `signature`, the second `signature2`. */
  publicKey: string;
  publicKeyV2: string;
  /** Certificate of a server that no public authority vouches for. */
  certificate?: string;
  /** From the window's first load to the automatic check; 5000 unless given. */
  firstCheckMs?: number;
}
