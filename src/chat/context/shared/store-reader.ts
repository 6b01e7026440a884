import type { StoreKey, StoreValue } from '../../../shell/store/shared/keys';

/** Reads the user's data; absent keys give undefined. Nothing it hands out may be changed. */
export type ReadStore = <K extends StoreKey>(key: K) => StoreValue<K> | undefined;
