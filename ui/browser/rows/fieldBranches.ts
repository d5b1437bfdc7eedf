import type { Field, TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { isInPrimaryKey } from '../../../modelling/keys/keyMarks.ts';
import { getFieldHolder } from '../../../modelling/references/chains.ts';
import { isReference } from '../../../modelling/navigation.ts';
import { resolveEntityReferenceDiff, withOwnDefinitionsOf } from '../../../modelling/references/polyglot.ts';
import { getUnfoldingDepth } from '../../../modelling/references/unfoldingDepth.ts';
import type { Branch } from './growRows.ts';

export interface FieldsOf {
  readonly model: Model;
  /** The entity, view or definition whose fields they are. */
  readonly holder: TreeItem;
  /** Where the fields stand: the path of what holds them. */
  readonly path: IdPath;
  readonly sortPrimaryKeysToTop?: boolean;
}

/** The fields of an item in its own order, each with those below it. */
export const getFieldBranches = (place: FieldsOf): readonly Branch[] => {
  const fields = place.holder.properties ?? [];
  const own = { ...place, passed: [] };
  const branches = fields.map((field, index) => getFieldBranch(own, field, index));

  return place.sortPrimaryKeysToTop ? sortPrimaryKeys(branches, place.model) : branches;
};

/** The keys first, all else as it was. */
const sortPrimaryKeys = (branches: readonly Branch[], model: Model): readonly Branch[] => {
  const isKey = ({ item }: Branch): boolean => isInPrimaryKey(item as Field, model);

  return [true, false].flatMap((wanted) => branches.filter((branch) => isKey(branch) === wanted));
};

interface FieldPlace extends FieldsOf {
  /** The definitions that the way leads through. One that refers to itself would go on for ever. */
  readonly passed: readonly Id[];
  /** Through how many it may lead. The first one tells. */
  readonly depth?: number;
}

const getFieldBranch = (place: FieldPlace, field: Field, index: number): Branch => {
  const { model, holder, passed } = place;
  const path = [...place.path, field.id];
  const row = { item: field, path, holderId: holder.id, place: index };

  const entity = indexById(model.collections).get(path[0] ?? '');
  const definition = isReference(field)
    ? resolveEntityReferenceDiff({ model: withOwnDefinitionsOf(model, field, entity), reference: field })
    : undefined;
  if (definition) {
    const { holder: content, ids } = getFieldHolder(model, definition);
    const { depth = getUnfoldingDepth(model, definition) } = place;
    const children = passed.length >= depth || passed.includes(content.id) ? [] : (content.properties ?? []);
    return {
      ...row,
      category: 'referenceRoot',
      selection: { category: 'referenceRoot', path: [...path, definition.id] },
      getChildren: () =>
        children.map((child, childIndex) =>
          getFieldBranch(
            { ...place, path: [...path, ...ids], passed: [...passed, content.id], depth },
            child,
            childIndex,
          ),
        ),
    };
  }

  const category = passed.length > 0 ? 'reference' : field.isPatternField ? 'patternField' : 'field';
  const { properties } = field;
  return {
    ...row,
    category,
    selection: { category, path },
    getChildren: properties?.length
      ? () => properties.map((child, childIndex) => getFieldBranch({ ...place, path }, child, childIndex))
      : undefined,
  };
};
