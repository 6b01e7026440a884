import type { FileOperation } from '../../../shared/path-denials';
import type { Call } from '../calls';
import type { ShellWord } from '../steps';
import type { Runs } from './runs';
import type { Writes } from './written';

/** From no files at all to all that lie around it: what a program looks into. */
export type Opens = 'nothing' | 'names' | 'along' | 'given' | 'around';

/** Whether something holds for a call: always, by its words from the first that is no general option, or by more. */
export type Fits = true | RegExp | ((call: Call) => boolean) | readonly Fits[];

/** What is known of a program. */
export interface Row {
  /** What it runs besides itself. */
  runs?: Runs;
  /** What it runs, it runs in a container or on another computer. */
  isElsewhere?: true;
  /** Its scripts are in a language of its own. */
  hasLanguage?: true;
  /** The language of the commands that it gets as a text, if not the platform's. */
  speaks?: 'sh' | 'powershell';
  /** Unless it is said here, all that lies in the folder where it runs. */
  opens?: Opens | ((call: Call) => Opens);
  /** It shows, copies or packs what it is given, and nothing else. */
  passesOn?: true;
  /** What it is given stays as it is. */
  keeps?: true;
  /** What happens to the files that it is given. */
  does?: FileOperation;
  /** Options with which it changes them. */
  inPlace?: RegExp;
  /** It takes them away from where they are. */
  moves?: true;
  /** Options with which it also writes another file, or goes on for ever. */
  deeds?: RegExp;
  /** Patterns, scripts and sets of characters: whatever they look like, they are no paths. */
  texts?(words: readonly ShellWord[], isWindows: boolean): readonly ShellWord[];
  /** What else it writes. */
  writes?: Writes;
  /** It makes files in the folder where it works, whatever it is given. */
  fillsFolder?: Fits;
  /** It belongs to those that are asked for whatever is granted. */
  red?: Fits;
  /** The same, unless it is only tried or asked about. */
  deploys?: Fits;
  /** Nobody runs it for the agent. */
  refused?: Fits;
  /** Its first words decide what it does, so that nobody can judge it without them. */
  hasCommands?: true;
  /** It prints what it signs in with. */
  login?: Fits;
  /** It goes to the hosts that it is given. */
  visits?: Fits;
  /** It goes to hosts that its own settings name. */
  fetches?: Fits;
  /** What it puts out comes from elsewhere: nobody has seen it. */
  brings?: true;
  /** It sends more than an address. */
  sends?: Fits;
}

export type Rows = readonly (readonly [names: string, row: Row])[];

/** `names`: one after the other. */
export const row = (names: string, row: Row): Rows[number] => [names, row];
