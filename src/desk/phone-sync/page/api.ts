/*
 * Adds the type of `UserID` to the `Modules` that pages share.
 */
import type { UserID } from './user-id';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    UserID: typeof UserID;
  }
}
