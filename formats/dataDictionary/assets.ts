import type { Id } from '../../model/ids.ts';
import type { AssetKind, AttributeEntry, ComplexRelationKind, Leg, Level, RelationKind } from './operatingModel.ts';

/** Everything that is sent to the dictionary for a model. */
export interface Publication {
  readonly modelId: Id;
  /** Whether the model is complete, so that everything else was deleted. */
  readonly isWhole: boolean;
  /**
   * Whether it is a polyglot model, or contains links to one. A dictionary without stewardship doesn't support that.
   */
  readonly needsStewardship: boolean;
  readonly sources: readonly PolyglotSource[];
  /** Whether these are all polyglot models that it derives from. If not, other sources in the dictionary stay. */
  readonly hasAllSources: boolean;
  /** The assets. Parts come before the wholes that refer to them. */
  readonly assets: readonly AssetRecord[];
  readonly complexRelations: readonly ComplexRelationRecord[];
  /** All attributes that the assets may have. */
  readonly attributes: Attributes;
  /** A sentence for each thing that was left out. */
  readonly warnings: readonly string[];
}

/** A polyglot model that this one derives from. */
export interface PolyglotSource {
  readonly name: string;
  readonly modelId: Id;
  /** The id of the link to it, which is part of the ids of definitions that the model had already. */
  readonly linkId: Id;
  /** The domain of its last publication, if its file contains it. */
  readonly domainId?: string | undefined;
}

export type Attributes = Readonly<Record<Level, readonly AttributeEntry[]>>;

export interface AssetRecord {
  /** The id of the model's object. */
  readonly id: Id;
  /** A name that is unique in the domain. */
  readonly name: string;
  readonly displayName: string;
  readonly kind: AssetKind;
  /** The texts of its attributes, by the names of their types. */
  readonly attributes: Readonly<Record<string, readonly string[]>>;
  /** The names of its parts, which replace those that it had. */
  readonly parts: Partial<Readonly<Record<RelationKind, readonly string[]>>>;
  /**
   * The whole that the asset becomes a part of, in addition to its other parts. Without a name, the asset is removed
   * from it.
   */
  readonly whole?: { readonly relation: RelationKind; readonly name: string | undefined } | undefined;
  /** For a container: the polyglot definition that it derives from. */
  readonly originId?: Id | undefined;
}

/**
 * An asset of the same publication by its name, an object of this model that isn't published now, or the source of
 * something in a polyglot model. The dictionary may lack the latter two.
 */
export type AssetReference = string | { readonly objectId: Id } | { readonly originId: Id };

export interface ComplexRelationRecord {
  readonly kind: ComplexRelationKind;
  /** The id by which the dictionary finds the relation again. */
  readonly externalId: string;
  readonly legs: Readonly<Record<Leg, AssetReference>>;
  readonly attribute: string;
}

/** The assets of a domain. All ids are those of the dictionary. */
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
  /** The texts of its attributes, by the names of their types. */
  readonly attributes: Readonly<Record<string, string>>;
  /** The address of its page in the dictionary. */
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
