import { getText } from '../../config/texts/getText.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { isRecord, listOrEmpty, omit, recordOrEmpty, textOf } from '../../model/objects.ts';
import { hasSoundShapes } from '../../model/repairShapes.ts';
import type { Attributes, FoundAsset, FoundDomain } from './assets.ts';
import {
  type AssetKind,
  assetTypes,
  type ComplexRelationKind,
  complexRelationTypes,
  levelOfKind,
  otherProperties,
  relationTypes,
  tellingAttributes,
} from './operatingModel.ts';
import { type AssetValues, readValues } from './readValues.ts';
import { getFieldId } from './shownColumns.ts';

/** An asset with its parts. */
export interface Node {
  /** The id of the published object. Other assets have the dictionary's id. */
  readonly id: Id;
  /** Empty for items without a name in a model. */
  readonly name: string;
  /** The name of the asset, which begins with those of the assets around it. */
  readonly fullName: string;
  readonly kind: AssetKind;
  readonly values: AssetValues;
  /** The values as texts of the dictionary, by the names of their types. */
  readonly texts: FoundAsset['attributes'];
  readonly whole: Node | undefined;
  readonly parts: readonly Node[];
}

export interface AssetTree {
  readonly listKind: (kind: AssetKind) => readonly Node[];
  readonly findNode: (id: Id) => Node | undefined;
  /** Columns below references, each with the column of the definition that it shows, if the dictionary has it. */
  readonly listShown: () => readonly { readonly node: Node; readonly definition: Node | undefined }[];
  /** Finds the field that fills a column, in the same domain. */
  readonly findSource: (node: Node) => Node | undefined;
  /** Finds a definition of the model by the path of a reference. */
  readonly findDefinition: (refIdPath: unknown) => Node | undefined;
  readonly relationships: readonly {
    readonly node: Node;
    readonly kind: ComplexRelationKind;
    readonly pairs: readonly { readonly parent: IdPath; readonly child: IdPath }[];
  }[];
}

type Growing = Node & { whole: Growing | undefined; readonly parts: Growing[] };

/** Builds the tree, with each asset once. */
export const buildAssetTree = (
  domain: FoundDomain,
  attributes: Attributes,
  warn: (message: string) => void,
): AssetTree => {
  const nodes = createNodes(domain, attributes, warn);
  joinToWholes(nodes, domain, warn);

  const all = [...nodes.values()];
  const byId = new Map(all.map((node) => [node.id, node]));
  const byKind = Map.groupBy(all.toSorted(byPosition), ({ kind }) => kind);
  const mappings = domain.complexRelations.filter(({ kind }) => kind === 'mapping');
  const sources = new Map(mappings.map(({ legs }) => [nodes.get(legs.child), nodes.get(legs.parent)]));
  return {
    listKind: (kind) => byKind.get(kind) ?? [],
    findNode: (id) => byId.get(id),
    listShown: () =>
      all.flatMap((node) => {
        const fieldId = getFieldId(node.whole?.id, node.id);
        return fieldId === node.id ? [] : { node, definition: byId.get(fieldId) };
      }),
    findSource: (node) => sources.get(node as Growing),
    findDefinition: (refIdPath) => byId.get(String(listOrEmpty(refIdPath).at(-1))),
    relationships: listRelationships(nodes, domain),
  };
};

/** Nodes by the ids of their assets. */
type Nodes = Map<string, Growing>;

const createNodes = (domain: FoundDomain, attributes: Attributes, warn: (message: string) => void): Nodes => {
  const taken = new Set<Id>();
  const nodes: Nodes = new Map();
  for (const asset of domain.assets) {
    const kind = kindsByType.get(asset.type);
    if (!kind || asset.attributes[tellingAttributes.removed]?.toLowerCase() === 'true') continue;

    const values = readSoundValues(asset, kind, attributes, warn);
    const { assetKind } = recordOrEmpty(values['otherProperties']);
    if (assetKind && assetKind !== kind) {
      // A table can't be built from what a column says of itself.
      warn(getText('DATA_DICTIONARY___OTHER_TYPE', { asset: asset.name, type: asset.type }));
      continue;
    }
    const given = textOf(values['id']);
    const id = given && !taken.has(given) ? given : asset.id;
    taken.add(id);
    nodes.set(asset.id, {
      id,
      name: getName(asset, given),
      fullName: asset.name,
      kind,
      values: asset.url ? { ...values, assetUrl: asset.url } : values,
      texts: asset.attributes,
      whole: undefined,
      parts: [],
    });
  }
  return nodes;
};

/** Connects parts with their wholes. People can join assets in the dictionary in circles, which are cut. */
const joinToWholes = (nodes: Nodes, { relations }: FoundDomain, warn: (message: string) => void): void => {
  for (const { kind, source, target } of relations) {
    const { whole: wholeEnd, ...ends } = relationTypes[kind];
    // The type of an asset may have been changed since it was joined.
    const fits = nodes.get(source)?.kind === ends.source && nodes.get(target)?.kind === ends.target;
    if (!wholeEnd || !fits) continue;
    const isWholeFirst = wholeEnd === 'source';
    const whole = nodes.get(isWholeFirst ? source : target);
    const part = nodes.get(isWholeFirst ? target : source);
    if (!whole || !part || part.whole || isBelow(whole, part)) continue;
    part.whole = whole;
    if (!isReference(whole)) whole.parts.push(part);
    // Published columns are in the definition.
    else if (part.values['id'] === undefined)
      warn(getText('DATA_DICTIONARY___ADDED_TO_REFERENCE', { asset: part.fullName }));
  }
  for (const { parts } of nodes.values()) parts.sort(byPosition);
};

/** The relationships, each with the pairs of fields that it joins, in their order. */
const listRelationships = (nodes: Nodes, { complexRelations }: FoundDomain): AssetTree['relationships'] => {
  const joining = complexRelations.filter(({ kind }) => kind !== 'mapping');
  return [...Map.groupBy(joining, ({ legs }) => legs.relationship)]
    .flatMap(([id, relations]) => {
      const node = nodes.get(id);
      const pairs = relations
        .toSorted((left, right) => Number(left.attribute) - Number(right.attribute) || 0)
        .flatMap(({ kind, legs }) => {
          const parent = nodes.get(legs.parent);
          const child = nodes.get(legs.child);
          const fits = [parent, child].every((end) => end?.kind === complexRelationTypes[kind].legs.parent[0]);
          return fits && parent && child ? { parent: getPath(parent), child: getPath(child) } : [];
        });
      // People may have used these relations for other assets.
      const isRelationship = node && levelOfKind[node.kind] === 'relationshipLevel';
      return isRelationship && relations[0] && pairs.length > 0 ? [{ node, kind: relations[0].kind, pairs }] : [];
    })
    .toSorted((left, right) => byPosition(left.node, right.node));
};

/**
 * Reads the values of an asset. Invalid ones are left out with a warning, since people may have edited them in the
 * dictionary.
 */
const readSoundValues = (
  asset: FoundAsset,
  kind: AssetKind,
  attributes: Attributes,
  warn: (message: string) => void,
): AssetValues => {
  const warnOfDamage = (name: string): void =>
    warn(getText('DATA_DICTIONARY___DAMAGED_ATTRIBUTE', { asset: asset.name, attribute: name }));
  const values = readValues(asset, attributes[levelOfKind[kind]], warnOfDamage);
  const { otherProperties: others } = values;
  if (others === undefined) return values;

  const list = listsOfKinds[kind];
  const inPlace = list ? { [list]: [others] } : { definitions: { properties: [others] } };
  if (isRecord(others) && hasSoundShapes(inPlace)) return values;
  warnOfDamage(otherProperties.name);
  return omit(values, ['otherProperties']);
};

const listsOfKinds: Partial<Readonly<Record<AssetKind, keyof Model>>> = {
  container: 'buckets',
  entity: 'collections',
  view: 'views',
  foreignKey: 'relationships',
  foreignMaster: 'relationships',
  graphConnection: 'relationships',
};

const kindsByType: ReadonlyMap<string, AssetKind> = new Map(
  Object.entries(assetTypes).map(([kind, type]) => [type, kind as AssetKind]),
);

/** The name of an item. An item of an array was published under its position, but a field may also have such a name. */
const getName = ({ name, displayName }: FoundAsset, ownId: Id | undefined): string => {
  const shown = displayName || name;
  return ownId && /^\[\d+\]$/.test(shown) && !name.endsWith(`.${shown}`) ? '' : shown;
};

const isBelow = (node: Growing, top: Growing): boolean => {
  for (let each: Growing | undefined = node; each; each = each.whole) if (each === top) return true;
  return false;
};

const byPosition = (left: Node, right: Node): number => getPosition(left) - getPosition(right);

/** The position of a column. Those that were added in the dictionary come last. */
const getPosition = ({ values }: Node): number => Number(values['columnPosition'] ?? values['position'] ?? 1e9);

/** The entity, the view or the block of definitions that contains a field. */
export const getOwner = (node: Node): Node =>
  node.whole && node.whole.kind !== 'container' ? getOwner(node.whole) : node;

const isReference = ({ values }: Node): boolean => values['technicalType'] === 'reference';

/** The path from the entity down. Below a reference it continues in the definition. */
export const getPath = (node: Node): IdPath => {
  const path: Id[] = [];
  for (let each: Node | undefined = node; each && each.kind !== 'container'; each = each.whole) {
    const { whole } = each;
    path.unshift(getFieldId(whole?.id, each.id));
    if (whole && isReference(whole)) path.unshift(String(getDefinitionPath(whole).at(-1)));
  }
  return path;
};

const getDefinitionPath = ({ values }: Node): readonly unknown[] =>
  listOrEmpty(recordOrEmpty(values['otherProperties'])['refIdPath']);
