export type { ChatAction } from '../shared/actions';
