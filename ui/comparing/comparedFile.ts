import type { CommonVersion } from '../../compare/merging/compareWithBase.ts';
import type { LostItem } from '../../formats/modelFile/repairs/repairDocument.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import type { Thunk } from '../store/store.ts';

/** One side of a comparison. Two models are compared object by object, anything else line by line. */
export interface ComparedSide {
  /** Over its column: "shop.json", "Current". */
  readonly title: string;
  /** Beside it, in a quieter voice. */
  readonly detail?: string | undefined;
  /** More about it, for the tooltip: its path, or its commit. */
  readonly note?: string | undefined;
  /** The file that it comes from. */
  readonly path?: string | undefined;
  /** When that was changed last before it was read. */
  readonly changedAt?: number | undefined;
  readonly document?: Document | undefined;
  /** It is the model that is open in this window. */
  readonly isOpenModel?: boolean;
  /** What the file has, and the document hasn't. */
  readonly lost?: readonly LostItem[] | undefined;
  /** Absent, as the document, where this side has no such file. */
  readonly text?: string | undefined;
  /** Shows it in a window of its own. */
  readonly open?: Thunk<unknown> | undefined;
}

export interface ComparedSides {
  readonly left: ComparedSide;
  readonly right: ComparedSide;
  /** The version that both come from. It tells who has changed what, so only what both have changed is in conflict. */
  readonly base?: CommonVersion | undefined;
  /** Why there is nothing to see. */
  readonly obstacle?: string;
}

export interface ComparedFile {
  /** The name in the list of files. */
  readonly name: string;
  /**
   * Both sides as they are now; asked again when the person reloads. Nothing comes back when the person was told why
   * not, or cancelled.
   */
  readonly read: Thunk<Promise<ComparedSides | undefined>>;
}

/** What the person has made of one file. Those that they never looked at have none. */
export interface DecidedFile {
  readonly name: string;
  /** Whether the person has decided anything in it. What starts out as decided doesn't count. */
  readonly isChanged?: boolean;
  /** The merged model, if both sides are models. */
  readonly merged?: Document;
  /** All of it is as this side has it. */
  readonly kept?: 'left' | 'right';
  /** For an update: the definitions that are to stay as they are. */
  readonly leftOut?: ReadonlySet<Id>;
  /** The file is to be left out. */
  readonly isSkipped?: boolean;
}
