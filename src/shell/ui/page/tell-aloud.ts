import { setText } from '../../../base/dom/page/elements';

/** For whoever hears the page: a text that is seen already, where its own changes are too many to be told. */
export const tellAloud = (text: string): void => setText('told-aloud', text);
