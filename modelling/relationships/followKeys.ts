import type { TargetConfigs } from '../../config/target.ts';
import { getWrittenDialect } from '../../config/writtenDialect.ts';
import type { Field } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getFieldPaths, relationshipTypes } from '../../model/relationship.ts';
import { spellType } from '../columnTypes/spellType.ts';
import { takeType } from '../columnTypes/takeType.ts';
import { changeField } from '../edits/fieldTree.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { typeOf } from '../fieldTypes/fieldTypes.ts';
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
 * is.
 */
export const followKeyTypes = ({ target, model: edited }: ModelOfTarget, before: Model): Followed => {
  if (edited.collections === before.collections) return { model: edited, paths: [] };

  let model = edited;
  const paths: IdPath[] = [];
  const getType = (version: Model, path: IdPath | undefined): string | undefined => {
    const field = path && getItemByPath(version, path);
    return field && !isReference(field) ? describeType(target, field as Field) : undefined;
  };
  const old = indexById(before.collections);
  const changed = new Set(
    (edited.collections ?? []).flatMap((entity) => (old.get(entity.id) === entity ? [] : entity.id)),
  );
  // The keys of these tables may consist of foreign keys themselves, so the set grows while it is read.
  for (const id of changed) {
    for (const { parentCollection, parentField, childField } of relationshipsOf(model, id)) {
      if (parentCollection !== id) continue;
      const children = getFieldPaths(childField);
      for (const [place, path] of getFieldPaths(parentField).entries()) {
        const child = children[place];
        const [oldType, type] = [getType(before, path), getType(model, path)];
        if (!child || !oldType || !type || oldType === type) continue;
        if (getType(before, child) !== oldType || getType(model, child) !== oldType) continue;

        const key = getItemByPath(model, path) as Field;
        model = changeField(model, child, (field) => takeType(target, field, key));
        paths.push(child);
        // A table that was read already is read again.
        changed.delete(child[0] ?? '');
        changed.add(child[0] ?? '');
      }
    }
  }
  return { model, paths };
};

/** The type of a field that can be part of a foreign key. */
const describeType = (target: TargetConfigs, field: Field): string | undefined => {
  const dialect = getWrittenDialect(target);
  if (dialect) return spellType(dialect, field);

  const { foreignKey } = relationshipTypes;
  const isKey = checkFieldsAllowRelationshipType({ target, fields: [field], relationshipType: foreignKey });
  return isKey && !field.multipleTypes ? typeOf(field) : undefined;
};
