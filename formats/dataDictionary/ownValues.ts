import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import { omit, pick, recordOrEmpty } from '../../model/objects.ts';
import type { PartsRequest } from '../reading/reader.ts';
import type { AssetTree, Node } from './assetTree.ts';
import { getAttributes } from './attributes.ts';
import { describeItem } from './describeItem.ts';
import { levelOfKind } from './operatingModel.ts';

export type Values = Readonly<Record<string, unknown>>;

/** One domain on its way into a model. */
export interface Reading {
  readonly request: PartsRequest;
  readonly tree: AssetTree;
  readonly getOwnValues: ReturnType<typeof createValueReader>;
}

/**
 * All properties of an object that was published from a model of the same target. An attribute that isn't as it would be
 * written has been changed in the dictionary, and only then it counts.
 */
export const createValueReader = (target: TargetConfigs) => {
  const known = new Map<Node, Values | undefined>();
  const read = (node: Node): Values | undefined => {
    const own = getPublished(target, node);
    const changed = own ? listChanges(target, node) : [];
    return own && changed.length > 0 ? { ...omit(own, changed), ...pick(node.values, changed) } : own;
  };

  return (node: Node): Values | undefined => {
    if (!known.has(node)) known.set(node, read(node));
    return known.get(node);
  };
};

const getPublished = (target: TargetConfigs, { values }: Node): Values | undefined => {
  const others = recordOrEmpty(values['otherProperties']);
  return others['target'] === target.target.link ? omit(others, ['target', 'valueKind']) : undefined;
};

/** What somebody has changed in the dictionary, by keyword. */
export const listChanges = (target: TargetConfigs, node: Node): readonly string[] => {
  const own = getPublished(target, node);
  if (!own) return [];
  const entries = getAttributes(target)[levelOfKind[node.kind]];
  const written = describeItem({ target, item: own as TreeItem, entries });
  return entries
    .filter(({ name }) => (written[name] ?? []).join(';') !== (node.texts[name] ?? ''))
    .map(({ propertyKeyword }) => propertyKeyword)
    .filter((keyword) => !aboutAssets.includes(keyword));
};

/** The properties of an object that comes from elsewhere. */
export const pickShown = (values: Values): Values =>
  omit(values, values['required'] === false ? [...aboutAssets, 'required'] : aboutAssets);

const aboutAssets: readonly string[] = [
  'otherProperties',
  'id',
  'modelId',
  'isRemoved',
  'position',
  'columnPosition',
  'viewScript',
  'modelLink',
  'type',
  'collibraDataType',
  'technicalType',
  'refNamePath',
];
