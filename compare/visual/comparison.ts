import type { TargetConfigs } from '../../config/target.ts';
import type { Document } from '../../model/document.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { Model } from '../../model/model.ts';

/** How the objects of both models find each other. */
export type Matching = 'id' | 'businessName' | 'technicalName';

export interface ComparisonOptions {
  readonly matching?: Matching;
  /** Leaves out what says nothing about the data: notes, colours, samples. */
  readonly ignoreExtraProperties?: boolean;
  /** The ids of objects that stand between the conflict marks of a model file. */
  readonly guidsToTreatAsGitConflicts?: readonly Id[];
  /** The side that keeps its places in a diagram where both have moved as much: the left one, unless this says otherwise. */
  readonly firstPlaces?: 'left' | 'right';
}

export interface ComparisonRequest {
  /** The target of both models. */
  readonly target: TargetConfigs;
  /** The current side. */
  readonly left: Document;
  /** The incoming side. */
  readonly right: Document;
  readonly options?: ComparisonOptions;
}

export type DifferenceType = 'added' | 'deleted' | 'modified' | 'moved';

/** Two models as one tree of rows. What is the same object on both sides has the same id on both. */
export interface Comparison {
  readonly target: TargetConfigs;
  readonly options: ComparisonOptions;
  readonly left: Document;
  /** Under the ids of the left model, wherever an object was found there. */
  readonly right: Document;
  /** Matched by names, the right model with its own ones: an update script gives objects their new spelling. */
  readonly rightAsNamed?: Model;
  readonly root: ComparedRow;
  /** The rows that differ themselves, in the order of the tree. None when the models are alike. */
  readonly differences: readonly ComparedRow[];
  /** The version that both sides come from, where that is known. */
  readonly base?: Document;
  /**
   * With notes, colours and samples, where the comparison leaves them out. Merging goes by this, or nobody could say
   * what becomes of them.
   */
  readonly whole?: Pick<Comparison, 'root' | 'differences'>;
}

/** A heading gathers objects of one kind. The window names it. */
export type HeadingKind =
  | 'diagramViews'
  | 'noContainer'
  | 'collections'
  | 'views'
  | 'entityRelationships'
  | 'relationships'
  | 'definitions'
  | 'externalDefinitions'
  /** Of one entity. */
  | 'internalDefinitions'
  | 'decorativeSymbols';

/**
 * An object as each side has it, or a heading. Both trees and that of the merged model have the same rows, so a row is
 * at the same height in each: a side that lacks the object leaves its line empty.
 */
export interface ComparedRow {
  /** Unique for each row. It stays when the sides are swapped or compared again, as long as ids are matched. */
  readonly key: string;
  readonly category: ItemCategory | 'heading';
  readonly heading?: HeadingKind;
  /** Where `getItemByPath` finds the object in the model of each side that has it. */
  readonly path: IdPath;
  /** The object of the right side, or else that of the left one. Of a heading, only an id. */
  readonly item: TreeItem;
  /** As a person sees it: a reference to what another model defines has that content in it. */
  readonly left?: TreeItem;
  readonly right?: TreeItem;
  /** Of such a reference: how each side stores it, and where its content is found. */
  readonly stored?: { readonly left?: TreeItem; readonly right?: TreeItem; readonly contentPath: IdPath };
  /** What is different in the object itself. Empty for most rows; moved objects may be modified too. */
  readonly types: readonly DifferenceType[];
  /** The object's own properties that differ, of an object that both sides have. */
  readonly properties: readonly PropertyDifference[];
  readonly isConflict: boolean;
  /** What differs below the row, so that a filter needn't look there. */
  readonly below: readonly (DifferenceType | 'conflicted')[];
  /**
   * The former place of an object that was moved, and the key of its row now. It shows the object on the left only, and
   * has no rows below it. Its box is that of the move.
   */
  readonly movedTo?: string;
  /**
   * Of an object that only one side has in this place: the row with which the other side has it, or holds it, in
   * another. At first it stands where the right side has it.
   */
  readonly elsewhere?: string;
  /**
   * Of an object that only one side has in this place: what holds it on the other side, and comes or goes with a type
   * there (`goesWith`). Until somebody decides, it stands here where that isn't taken.
   */
  readonly heldBy?: ComparedRow;
  /**
   * The item above it, when that has another type on each side, or is a reference on one of them: a child that only one
   * side can have comes and goes with that, and is no difference of its own.
   */
  readonly goesWith?: ComparedRow;
  /** Rows below it; without them, both sides are alike there. `getRowsBelow` knows both. */
  readonly children?: readonly ComparedRow[];
}

/** One property of an object, a row of a list such as the indexes, or a property of such a row. */
export interface PropertyDifference {
  /** The keywords and row ids on the way to it: "indexes/4711/indxName". Decisions name it so. */
  readonly key: string;
  readonly keyword: string;
  /** Of a row of a list. */
  readonly id?: Id;
  readonly type: DifferenceType;
  readonly oldValue: unknown;
  readonly currentValue: unknown;
  /** Whose value it has in the merged model while nobody has decided. */
  readonly startsAs: ChosenSide;
  /** The comparison leaves it out, so a decision about the object isn't one about this. */
  readonly isLeftOut?: boolean;
  /** A field can keep both of its types. */
  readonly allowsBoth?: boolean;
  /**
   * The side can't be chosen for this property alone: it goes with the one of this key. A length makes no sense without
   * its type, nor does one end of a relationship without the other.
   */
  readonly decidedBy?: string;
  /** The target has no way from the old type to the new one. */
  readonly isIncompatible?: boolean;
  /** Of a list: its rows that differ. Of a row or a block: its properties. */
  readonly parts?: readonly PropertyDifference[];
  /** How many rows the list may have. */
  readonly limit?: number;
}

/** Whose value the merged model takes. A field of two types may keep both. */
export type ChosenSide = 'left' | 'right' | 'both';

export interface Decision {
  /**
   * Of an object that one side lacks: it is in the merged model. Of one that both have: it takes the values of the
   * right side.
   */
  readonly resolution?: boolean;
  /** Of a moved object: it stands where the right side has it. */
  readonly moved?: boolean;
  /** By the keys of its differing properties. They go before `resolution`. */
  readonly properties?: Readonly<Record<string, ChosenSide>>;
  /** The merged model is to equal one side: what the other one has changed in another place doesn't follow. */
  readonly isWhole?: true;
  /** Of a container: it only came along with an object in it, and goes with that again. */
  readonly isBrought?: true;
  /**
   * The properties that still wait for a person's answer, though a side is proposed for them: only one side has changed
   * them, and they meet another change.
   */
  readonly met?: readonly string[];
}

/**
 * What a person has decided, by the keys of the rows. An empty map is how every comparison starts, and loses nothing:
 * additions and changes come in, and what the right side has deleted, or says nothing of, stays.
 */
export type Decisions = ReadonlyMap<string, Decision>;
