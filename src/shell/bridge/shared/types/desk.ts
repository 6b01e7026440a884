/**
 * The state of sync: address, known devices and pairing, which expires.
 */
export interface SyncStatus {
  enabled: boolean;
  port: number | null;
  hosts: string[];
  devices: { id: string; name: string; createdAt: number; lastSeen: number }[];
  pairing: { active: true; expiresAt: number } | { active: false };
}
