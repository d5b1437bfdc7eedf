import type { Comparison, ComparedRow, Decisions, Matching } from '../../compare/visual/comparison.ts';
import { rememberLast } from '../../common/memoize.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { createSlice } from '../store/slice.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import type { ComparedFile, ComparedSides, DecidedFile } from './comparedFile.ts';
import type { DifferenceFilter } from './differenceFilters.ts';
import { listShownRows, type Folds, type ShownRow } from './shownRows.ts';

export interface ComparisonRequest {
  /** The title of the window. */
  readonly title?: string;
  readonly files: readonly ComparedFile[];
  /** The place of the file that is shown first. */
  readonly fileIndex?: number | undefined;
  /** How the models are matched at first. What fits them when left out. */
  readonly matching?: Matching | undefined;
  /** The right side is what is there already: its deletions hold, and files can be left out of what follows. */
  readonly isReview?: boolean;
  /**
   * The right side is the left one after an update, which can be taken in parts: this tells to which definition an
   * object belongs, by the object's id. There is no merged model then.
   */
  readonly definitionIds?: ReadonlyMap<Id, Id>;
  /** The definitions that begin as left out of the update. */
  readonly leftOut?: ReadonlySet<Id>;
  /** The update comes from a polyglot model. */
  readonly isPolyglotUpdate?: boolean;
  /** What becomes of the decisions. Without it there are none: the models are only looked at. */
  readonly merge?: {
    /** The text on the button. */
    readonly action: string;
    /** Tells whether it is done. If not, the window stays, and with it every decision. */
    readonly save: (files: readonly DecidedFile[]) => Thunk<Promise<boolean>>;
  };
}

export interface ComparisonControls {
  readonly matching: Matching;
  readonly ignoreExtraProperties: boolean;
}

/** A file as it is shown, with all that the person has made of it. It is kept while others are looked at. */
export interface ShownFile {
  readonly sides: ComparedSides;
  readonly controls: ComparisonControls;
  /** The comparison of two models. Anything else is shown line by line. */
  readonly comparison?: Comparison | undefined;
  readonly decisions: Decisions;
  /** The merged model, and what it was made of. */
  readonly merged?: {
    readonly comparison: Comparison;
    readonly decisions: Decisions;
    readonly document: Document;
    /** Rows that only the merged model has, by the keys of those above them. */
    readonly broughtAlong: ReadonlyMap<string, readonly ComparedRow[]>;
  };
  readonly startingDecisions: Decisions;
  /** What the comparison itself has decided, as the sides stand now. */
  readonly proposals: Decisions;
  readonly filter: DifferenceFilter;
  readonly folds: Folds;
  /** The row that is chosen, in all columns. */
  readonly currentKey?: string | undefined;
  /** Models, line by line. */
  readonly isText?: boolean;
  /** Marks what a model has otherwise than the polyglot one that it follows. An update is shown so at first. */
  readonly showsDeviations: boolean;
  /** For an update: the definitions that are to stay as they are. */
  readonly leftOut?: ReadonlySet<Id>;
  /** The side that is taken whole. */
  readonly kept?: 'left' | 'right' | undefined;
  /** The side that counts as the old one in a delta model, if the person has chosen it. */
  readonly oldSide?: 'left' | 'right';
  /** The person has exchanged the sides: what the caller calls left is shown on the right. */
  readonly isSwapped?: boolean;
}

interface ComparingState {
  readonly request?: ComparisonRequest;
  readonly fileIndex: number;
  /** The files by their places in the request. */
  readonly files: ReadonlyMap<number, ShownFile>;
  readonly skipped: ReadonlySet<number>;
  /** The files as they were when the decisions were written into them, although something after that has failed. */
  readonly written?: ComparingState['files'];
  /** The files as they were when the person took them as shown, whatever was undecided in them. */
  readonly accepted?: ComparingState['files'];
  /** The decisions are being written into their files: until that has ended, the window stays. */
  readonly isSaving?: boolean;
  /** The properties stand beside the trees, not below them. */
  readonly hasPropertiesBeside?: boolean;
}

declare module '../store/state.ts' {
  interface WindowState {
    readonly comparing: ComparingState;
  }
}

const nothing: ComparingState = { fileIndex: 0, files: new Map(), skipped: new Set() };

const comparing = createSlice('comparing', nothing, {
  comparisonOpened: ({ hasPropertiesBeside = false }, request: ComparisonRequest): ComparingState => ({
    ...nothing,
    hasPropertiesBeside,
    request,
  }),
  comparisonClosed: ({ hasPropertiesBeside = false }): ComparingState => ({ ...nothing, hasPropertiesBeside }),
  fileShown: (state, { index, file }: { readonly index: number; readonly file?: ShownFile }): ComparingState =>
    // The window may have been closed while the file was read.
    state.request
      ? { ...state, fileIndex: index, files: file ? new Map(state.files).set(index, file) : state.files }
      : state,
  comparedFileChanged: (state, change: Partial<ShownFile>): ComparingState => {
    const file = state.files.get(state.fileIndex);
    return file ? { ...state, files: new Map(state.files).set(state.fileIndex, { ...file, ...change }) } : state;
  },
  savingChanged: (state, isSaving: boolean): ComparingState => ({ ...state, isSaving }),
  decisionsAccepted: (state): ComparingState => ({ ...state, accepted: state.files }),
  decisionsWritten: (state): ComparingState => ({ ...state, written: state.files }),
  propertiesPlaced: (state, hasPropertiesBeside: boolean): ComparingState => ({ ...state, hasPropertiesBeside }),
  fileSkipped: (
    state,
    { index, isSkipped }: { readonly index: number; readonly isSkipped: boolean },
  ): ComparingState => {
    const skipped = new Set(state.skipped);
    if (isSkipped) skipped.add(index);
    else skipped.delete(index);
    return { ...state, skipped };
  },
});

export const {
  comparedFileChanged,
  comparisonClosed,
  comparisonOpened,
  decisionsAccepted,
  decisionsWritten,
  fileShown,
  fileSkipped,
  propertiesPlaced,
  savingChanged,
} = comparing.actions;

type State = Pick<WindowState, 'comparing'>;

export const getShownFile = ({ comparing: { files, fileIndex } }: State): ShownFile | undefined => files.get(fileIndex);

const noRows: readonly ShownRow[] = [];
const listRows = rememberLast(
  (
    root: ComparedRow,
    filter: DifferenceFilter,
    folds: Folds,
    broughtAlong: NonNullable<ShownFile['merged']>['broughtAlong'] | undefined,
  ) => listShownRows(root, { filter, folds, ...(broughtAlong && { merged: { broughtAlong } }) }),
);

export const getComparedRows = (state: State): readonly ShownRow[] => {
  const { comparison, filter, folds, merged } = getShownFile(state) ?? {};
  // While the next decision is merged, the rows stay where they are.
  const broughtAlong = merged?.comparison === comparison ? merged?.broughtAlong : undefined;
  return comparison && filter && folds ? listRows(comparison.root, filter, folds, broughtAlong) : noRows;
};

/**
 * The id of the definition that can be left out of an update. What lies in a container belongs to other definitions
 * than the container.
 */
export const getChoiceId = ({ comparing: { request } }: State, { category, item, types, below }: ComparedRow) =>
  types.length > 0 || (below.length > 0 && category !== 'bucket') ? request?.definitionIds?.get(item.id) : undefined;

export const canMerge = ({ comparing: { request } }: State): boolean =>
  request?.merge !== undefined && !request.definitionIds;

/** The chosen row; the first one where that is out of sight. */
export const getCurrentRow = (state: State): ShownRow | undefined => {
  const rows = getComparedRows(state);
  const key = getShownFile(state)?.currentKey;
  return rows.find(({ row }) => row.key === key) ?? rows[0];
};
