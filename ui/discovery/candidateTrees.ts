/*
 * Turns what a discovery has found into check trees for two dialogs, one for keys and one for
 * relationships. The key tree is the model's own tree, cut down recursively. The relationship tree
 * is a flat list below one model node. The ids of the nodes come back as the person's choice, so
 * they have to lead back to the guesses.
 */
import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import type { DiscoveredKey, DiscoveredRelationship } from '../../modelling/discovery/discoverRelationships.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { getItemByPath } from '../../modelling/navigation.ts';
import type { CheckNode } from '../frame/checkTree/checkTree.ts';
import { convertModelToTree } from '../frame/checkTree/modelNodes.ts';

/** The tree of the model as far as it leads to entities with a candidate, and below each the fields of its key. */
export const getPrimaryKeyTree = (
  { target, model }: ModelOfTarget,
  keys: readonly DiscoveredKey[],
): readonly CheckNode[] => {
  // The first id of a path is its entity, so the first path tells whose key this is. Two keys of
  // one entity would leave the later one here.
  const byEntity = new Map(keys.map((key) => [key.paths[0]?.[0], key]));
  const toFieldNode = (path: IdPath, { probability }: DiscoveredKey): CheckNode => {
    const { name, code } = getItemByPath(model, path) ?? {};
    return { id: getKeyNodeId(path), name: name || code || '', kind: 'key', note: toPercent(probability) };
  };
  const fill = (node: CheckNode): readonly CheckNode[] => {
    const key = byEntity.get(node.id);
    const children = [
      ...(key?.paths.map((path) => toFieldNode(path, key)) ?? []),
      ...(node.children ?? []).flatMap(fill),
    ];
    // A node left without children is dropped, so branches without a candidate vanish from the
    // leaves up.
    return children.length > 0 ? [{ ...node, isOwnChoice: false, children, ...(key && { note: '' }) }] : [];
  };

  return convertModelToTree({ target, model }).flatMap(fill);
};

export const getKeyNodeId = (path: IdPath): string => path.join();

export const getRelationshipTree = (
  { id, modelName }: Model,
  relationships: readonly DiscoveredRelationship[],
): readonly CheckNode[] => {
  // The note is rounded but the order is not: 0.994 and 0.991 both read 99%, yet still sort apart.
  const children = relationships.map(({ id, name, probability }): CheckNode => ({
    id,
    name,
    kind: 'relationship',
    sortProperty: probability,
    note: toPercent(probability),
  }));
  return [{ id, name: modelName, kind: 'model', childrenType: 'graphConnection', children }];
};

/** A guess is never certain. */
const toPercent = (probability: number): string => `${Math.min(99, Math.round(probability * 100))}%`;
