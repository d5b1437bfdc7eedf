import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { isRecord, pick } from '../../model/objects.ts';
import { getJsonTypeName, isJsonType } from '../fieldTypes/jsonTypes.ts';

/** A node of a JSON Schema whose types are those of a target. */
export interface SchemaNode {
  readonly type?: string;
  readonly childType?: string;
  readonly properties?: Readonly<Record<string, SchemaNode>>;
  readonly items?: SchemaNode | readonly SchemaNode[];
  readonly [keyword: string]: unknown;
}

type ChangeNode = (node: SchemaNode) => SchemaNode;

/** The schema with the types of JSON in place of a target's own inside of JSON texts. */
export const rewriteJSONTypes = (target: TargetConfigs, node: SchemaNode): SchemaNode => {
  const rewrite: ChangeNode = (below) =>
    isJsonType(target, below.type ?? '')
      ? rewriteJsonSubfieldTypes(target, below, true)
      : rewriteJSONTypes(target, below);

  return {
    ...node,
    ...changeChoices(node, (branch) => rewriteJSONTypes(target, branch)),
    ...changeChildren(node, rewrite),
  };
};

/**
 * A node inside of a JSON text, with only those keywords that its type has.
 * @param keepsType leaves the node's own type as it is, and changes those below
 */
export const rewriteJsonSubfieldTypes = (target: TargetConfigs, node: SchemaNode, keepsType = false): SchemaNode => {
  const { type = '', childType } = node;
  const cast = keepsType ? type : getJsonTypeName(target, type);
  const rewrite: ChangeNode = (below) => rewriteJsonSubfieldTypes(target, below);
  const keywords = [type, cast, childType ?? ''].flatMap((name) => getTypePropertiesKeys(target, name));

  return {
    ...pick(node, keywords),
    ...changeChoices(node, (branch) => rewriteJsonSubfieldTypes(target, branch, keepsType)),
    ...changeChildren(node, rewrite),
    ...(type && { type: cast }),
  };
};

const choiceKeywords = ['allOf', 'anyOf', 'oneOf', 'not'];

const changeChoices = (node: SchemaNode, change: ChangeNode): SchemaNode =>
  Object.fromEntries(
    choiceKeywords
      .filter((keyword) => Object.hasOwn(node, keyword))
      .map((keyword) => {
        const branches = node[keyword];
        if (Array.isArray(branches)) return [keyword, branches.map(change)];
        return [keyword, isRecord(branches) ? change(branches) : branches];
      }),
  );

/** Items always become a list. */
const changeChildren = ({ properties, items }: SchemaNode, change: ChangeNode): SchemaNode => {
  if (properties) {
    const changed = Object.entries(properties).map(([name, property]) => [name, change(property)] as const);
    return { properties: Object.fromEntries(changed) };
  }

  return items ? { items: [items].flat().map((item) => change(item)) } : {};
};

const getTypePropertiesKeys = (target: TargetConfigs, type: string): readonly string[] =>
  getConfigStructureByItemAndCategory({ target, item: { type }, category: 'field' }).flatMap(
    ({ fieldKeyword }) => fieldKeyword ?? [],
  );
