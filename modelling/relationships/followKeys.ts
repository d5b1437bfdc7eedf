import type { TargetConfigs } from '../../config/target.ts';
import { getWrittenDialect } from '../../config/writtenDialect.ts';
import type { Field } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getFieldPaths, relationshipTypes } from '../../model/relationship.ts';
import { spellType } from '../columnTypes/spellType.ts';
import { takeType } from '../columnTypes/takeType.ts';
import { resolveReference } from '../convert/references.ts';
import { getStoredPath } from '../edits/changeItemAt.ts';
import { findAffectedOwners, findChangedTrees } from '../edits/changedTrees.ts';
import { changeField } from '../edits/fieldTree.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { typeOf } from '../fieldTypes/fieldTypes.ts';
import { isSamePath } from '../itemPaths.ts';
import { getItemByPath, isReference } from '../navigation.ts';
import { relationshipsOf } from './relationshipsOf.ts';
import { checkFieldsAllowRelationshipType } from './rules.ts';

interface Followed {
  readonly model: Model;
  /** The columns that got another type. */
  readonly paths: readonly IdPath[];
}

/**
 * Gives the columns of foreign keys the new type of the key that they refer to, if they had its old one. Otherwise, the
 * database would drop those keys, and documents wouldn't find each other. What the edit has changed itself stays as it
 * is, and so does a definition that others may use: its relationships are marked.
 */
export const followKeyTypes = ({ target, model: edited }: ModelOfTarget, before: Model): Followed => {
  if (!edited.relationships?.length) return { model: edited, paths: [] };

  let model = edited;
  const paths: IdPath[] = [];
  const resolve = (version: Model, path: IdPath): Field | undefined => {
    const field = getItemByPath(version, path) as Field | undefined;
    const shown = field && resolveReference({ target, model: version }, field);
    return isReference(shown) ? undefined : shown;
  };
  const getType = (version: Model, path: IdPath): string | undefined => {
    const field = resolve(version, path);
    return field && describeType(target, field);
  };
  // The type of a key may stand in a definition.
  const changed = findAffectedOwners({ target, model }, findChangedTrees(before, edited));
  // The keys of these tables may consist of foreign keys themselves, so the set grows while it is read.
  for (const id of changed) {
    for (const { parentCollection, parentField, childCollection = '', childField } of relationshipsOf(model, id)) {
      if (parentCollection !== id) continue;
      const children = getFieldPaths(childField);
      for (const [place, path] of getFieldPaths(parentField).entries()) {
        const child = children[place];
        const [oldType, type] = [getType(before, path), getType(model, path)];
        if (!child || !oldType || !type || oldType === type || !hasOwnType(model, child)) continue;
        if (getType(before, child) !== oldType || getType(model, child) !== oldType) continue;

        const key = resolve(model, path);
        model = changeField(model, child, (field) => (key ? takeType(target, field, key) : field));
        paths.push(child);
        // A table that was read already is read again.
        changed.delete(childCollection);
        changed.add(childCollection);
      }
    }
  }
  return { model, paths };
};

/** Whether a field is stored at this path, and no reference to what others may use as well. */
const hasOwnType = (model: Model, path: IdPath): boolean =>
  !isReference(getItemByPath(model, path)) && isSamePath(getStoredPath(model, path), path);

/** The type of a field that can be part of a foreign key. */
const describeType = (target: TargetConfigs, field: Field): string | undefined => {
  const dialect = getWrittenDialect(target);
  if (dialect) return spellType(dialect, field);

  const { foreignKey } = relationshipTypes;
  const isKey = checkFieldsAllowRelationshipType({ target, fields: [field], relationshipType: foreignKey });
  return isKey && !field.multipleTypes ? typeOf(field) : undefined;
};
