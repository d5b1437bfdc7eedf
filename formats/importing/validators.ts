import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, pick } from '../../model/objects.ts';
import { isMultipleStructureField } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getName, getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { listRepeatedNames } from '../mongoDb/repeatedValidator.ts';
import { getOnServer } from '../mongoDb/validatorOnServer.ts';
import type { Joining } from './joining.ts';
import { getLabel, type Sides } from './keepValues.ts';
import type { ToldWords } from './ownWords.ts';

// A server may have the validator that the model would write, another one, or none.

/** What a validator tells that only repeats the model: all that it names. Documents may have more. */
export const repeatValidator = (
  target: TargetConfigs,
  { own, read }: Sides<TreeItem, TreeItem>,
  { model, file }: { readonly model: Model; readonly file: Model },
): ToldWords | undefined => {
  const names = listRepeatedNames(target, { model, entity: own }, { model: file, entity: read });
  if (!names) return undefined;
  const told = new Set<Id>();
  const list = ({ properties = [] }: TreeItem, above: string): void => {
    for (const field of properties) {
      const isNamed = Boolean(field.name) && !field.isPatternField && !isMultipleStructureField(field);
      const path = isNamed ? `${above}/${getNameInDatabase(field)}` : above;
      if (!isNamed || names.has(path)) told.add(field.id);
      list(field, path);
    }
  };
  list(read, '');
  const isTold = ({ id }: Field): boolean => told.has(id);
  const takeOverField = (field: Field, given: Field): Field =>
    isTold(given) ? ({ ...field, properties: given.properties } as Field) : given;
  return { takeOverField, isTold, lostNames: [] };
};

/**
 * A server without a validator doesn't say how strict one is to be. It may have lost the one that people have planned, so
 * that stays, and is named.
 */
export const keepPlannedValidation = <Item extends TreeItem>(
  joining: Joining,
  { own, read }: Sides<TreeItem, Item>,
): Item => {
  const [level] = validationKeys;
  const planned = getProperty(own, level);
  if (!getOnServer(read)?.isMissing || planned === undefined) return read;
  if (planned !== getProperty(read, level))
    joining.kept.push({ name: `${getName(own)} (${getLabel(joining, own, level)})`, isToldAgain: true });
  return { ...read, ...pick(own, [...validationKeys]) };
};

const validationKeys = ['validationLevel', 'validationAction'] as const;
