// Before each file of tests: what they see is the same at every hour and on every day. A Wednesday, long before any file
// that they write: none looks old.
import { setClock } from './clock';

setClock(new Date(2026, 2, 4, 10));
