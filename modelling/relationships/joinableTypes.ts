import type { TargetConfigs } from '../../config/target.ts';
import { getWrittenDialect } from '../../config/writtenDialect.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { ownValue } from '../../model/objects.ts';
import { canRefer } from '../columnTypes/spellType.ts';
import { getParentType } from '../fieldTypes/fieldTypes.ts';
import { listJoinedTypes } from './rules.ts';

/** Whether a field has a type with which it can refer to another one. */
export const hasTypeToJoin = (target: TargetConfigs, child: Field, parent: Field): boolean => {
  const dialect = getWrittenDialect(target);
  return dialect ? canRefer(dialect, child, parent) : canHaveRelationship(target, child, parent);
};

/** Without columns of a database, types can be joined that are the same, or that the target lists for each other. */
const canHaveRelationship = (target: TargetConfigs, ...fields: readonly [TreeItem, TreeItem]): boolean => {
  const { fieldConfiguration, centralPaneConfigJSON } = target;
  const isRestricted = (type: string): boolean =>
    [type, getParentType(target, type)].some(
      (name) => ownValue(fieldConfiguration.fieldTypesDescriptions ?? {}, name)?.restrictRelationship,
    );
  const others = centralPaneConfigJSON.collectionLevel.relationships?.types ?? {};
  const [ofOne, ofOther] = fields.map((field) =>
    listJoinedTypes(field).flatMap((type) => (isRestricted(type) ? [] : [type, ...(ownValue(others, type) ?? [])])),
  ) as [string[], string[]];
  return ofOne.some((type) => ofOther.includes(type));
};
