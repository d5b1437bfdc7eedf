import type { Id } from '../../model/ids.ts';
import type { AssetKind, AttributeEntry, ComplexRelationKind, Leg, Level, RelationKind } from './operatingModel.ts';

/** A model as the dictionary gets it. */
export interface Publication {
  readonly modelId: Id;
  /** Nothing of the model was left out, so what isn't here is gone. */
  readonly isWhole: boolean;
  /** It is a polyglot model, or tells what comes from one: a dictionary without stewardship can't take that. */
  readonly needsStewardship: boolean;
  readonly sources: readonly PolyglotSource[];
  /** These are all that it derives from. Otherwise what the dictionary knows of others stays. */
  readonly hasAllSources: boolean;
  /** Parts stand before the wholes that name them. */
  readonly assets: readonly AssetRecord[];
  readonly complexRelations: readonly ComplexRelationRecord[];
  /** All that the assets may have. */
  readonly attributes: Attributes;
  /** What was left out: a sentence each. */
  readonly warnings: readonly string[];
}

/** A polyglot model that this one derives from. */
export interface PolyglotSource {
  readonly name: string;
  readonly modelId: Id;
  /** Of the link to it, by which ids differ here that the model had already. */
  readonly linkId: Id;
  /** Where it was published last, if its file knows that. */
  readonly domainId?: string | undefined;
}

export type Attributes = Readonly<Record<Level, readonly AttributeEntry[]>>;

export interface AssetRecord {
  /** The model's object that it stands for. */
  readonly id: Id;
  /** No other asset of the domain has it. */
  readonly name: string;
  readonly displayName: string;
  readonly kind: AssetKind;
  /** Their texts by the names of their types. */
  readonly attributes: Readonly<Record<string, readonly string[]>>;
  /** The names of its parts. They take the place of those that it had. */
  readonly parts: Partial<Readonly<Record<RelationKind, readonly string[]>>>;
  /** The name of the whole that it is added to, beside the parts that this has already. Without a name, it leaves it. */
  readonly whole?: { readonly relation: RelationKind; readonly name: string | undefined } | undefined;
  /** Of a container: the polyglot definition that it follows. */
  readonly originId?: Id | undefined;
}

/**
 * By its name an asset of the same publication. Others are those of an object of this model that isn't published now, or
 * of what something has come from in a polyglot model: the dictionary may lack them.
 */
export type AssetReference = string | { readonly objectId: Id } | { readonly originId: Id };

export interface ComplexRelationRecord {
  readonly kind: ComplexRelationKind;
  /** With it, the dictionary finds the relation again. */
  readonly externalId: string;
  readonly legs: Readonly<Record<Leg, AssetReference>>;
  readonly attribute: string;
}

/** A domain as it was read. All ids are the dictionary's. */
export interface FoundDomain {
  readonly assets: readonly FoundAsset[];
  readonly relations: readonly FoundRelation[];
  readonly complexRelations: readonly FoundComplexRelation[];
}

export interface FoundAsset {
  readonly id: string;
  readonly name: string;
  readonly displayName?: string | undefined;
  /** The name of its type. */
  readonly type: string;
  /** By the names of their types. */
  readonly attributes: Readonly<Record<string, string>>;
  /** Its page in the dictionary. */
  readonly url?: string | undefined;
}

interface FoundRelation {
  readonly kind: RelationKind;
  readonly source: string;
  readonly target: string;
}

export interface FoundComplexRelation {
  readonly kind: ComplexRelationKind;
  readonly legs: Readonly<Record<Leg, string>>;
  readonly attribute?: string | undefined;
}
