import { isEqual } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank } from '../../model/objects.ts';
import { isTransparent } from '../../modelling/edits/sameFields.ts';
import { findFieldById } from '../../modelling/fieldIndex.ts';
import { checkIsTypeScalar, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { findAllReferences } from '../../modelling/references/allReferences.ts';
import { getShownDefinition } from '../../modelling/references/chains.ts';
import { getHeldType } from '../../modelling/typeMapping/findType.ts';
import { isAlike } from '../jsonSchema/copyIds.ts';
import { canHold } from './compareTypes.ts';
import { replaceSizesTogether, saysNothing } from './joinItems.ts';
import type { Joining } from './joining.ts';
import type { Sides } from './keepValues.ts';
import { listNamed } from './namesOfModel.ts';
import { findPartnersInPlace, type PartnerSearch } from './partnersInPlace.ts';
import { describeType, getTypeKeywords, joinPlace, type Places, stateType } from './statements.ts';

// A field goes on using a definition as long as that has what was read of the field.

interface Fitting {
  readonly search: PartnerSearch;
  readonly joining: Joining;
  readonly places: Places;
}

/** Whether the source has said before that the field has this type. */
export const hasSaidType = ({ search: { digest }, places, joining: { target } }: Fitting, read: Field): boolean =>
  digest.hasSaid(stateType(target, read, places.get(read.id) ?? ''));

/** Whether the model has all that was read of a definition, also in those that it refers to. */
export const hasAll = (scope: Fitting, { own, read }: Sides<Field, Field>, passed: readonly Id[] = []): boolean => {
  if (!fits(scope, { own, read })) return false;
  const { search } = scope;
  const partners = findPartnersInPlace(search, { own, read });
  return (read.properties ?? []).every((field) => {
    const known = partners.get(field.id);
    const shown = getShownDefinition(search.file, field) as Field;
    if (!known || passed.includes(shown.id)) return Boolean(known);
    return hasAll(scope, { own: getShownDefinition(search.model, known) as Field, read: shown }, [...passed, shown.id]);
  });
};

/**
 * Whether a definition is still that of a field. A document may say more than its definition does, and a single value
 * has to be the same, since other fields use the definition, too.
 */
export const fits = (scope: Fitting, { own, read }: Sides<Field, Field>): boolean => {
  const { search, joining, places } = scope;
  const { target } = joining;
  if (read.properties && own.properties && !isPlainValue(target, read)) {
    if (getHeldType(target, own) !== getHeldType(target, read)) return false;
    // People may have put all that was read elsewhere.
    const isMoved = ({ id }: Field): boolean => search.movedFields?.has(id) === true;
    if (own.properties.length === 0 || read.properties.every(isMoved)) return true;
    const shown = showNamed(search.model, own);
    const told = showNamed(search.file, read);
    const partners = findPartnersInPlace(search, { own: shown, read: told });
    // The definition may have a text where this place has a document.
    const isOther = (field: Field): boolean => {
      const known = partners.get(field.id);
      const now = getShownDefinition(search.file, field);
      if (!known || !now.properties?.length) return false;
      return getHeldType(target, getShownDefinition(search.model, known)) !== getHeldType(target, now);
    };
    return partners.size > 0 && !told.properties?.some(isOther);
  }
  // In a few schemas, all values may happen to be texts. A database knows the types of its columns.
  if (!joining.isOfDatabase && canHold(target, own, read)) return true;
  const place = places.get(read.id) ?? '';
  const isRepeated = hasSaidType(scope, read);
  const ofType = isRepeated ? getTypeKeywords(target, read) : [];
  const { incoming, lost } = isRepeated ? { incoming: read, lost: [] } : replaceSizesTogether(own, read, joining);
  const isSaid = ([keyword, value]: [string, unknown]): boolean =>
    ofThePlace.has(keyword) ||
    ofType.includes(keyword) ||
    saysNothing(keyword, value) ||
    isAlike(getProperty(own, keyword) ?? false, value) ||
    search.digest.hasSaid({ place: joinPlace(place, keyword), value });
  return (isRepeated || typeOf(own) === typeOf(read)) && lost.length === 0 && Object.entries(incoming).every(isSaid);
};

/** A field that is only a choice with the fields of its alternatives. */
const showNamed = (model: Model, field: Field): Field =>
  field.properties?.every(isTransparent) ? { ...field, properties: listNamed(model, field) } : field;

/** Whether a file has other types in a field than in the definition that others still use there. */
export const isOwnInFile = (
  target: TargetConfigs,
  file: TreeItem,
  { own: definition, read }: Sides<Field, Field>,
): boolean => {
  const shared = file.definitions?.properties?.find((each) => getName(each) === getName(definition));
  const byName = new Map(shared?.properties?.map((field) => [getName(field), field]));
  const isOther = (field: Field): boolean => {
    const known = byName.get(getName(field));
    return known !== undefined && !isEqual(describeType(target, known), describeType(target, field));
  };
  return (
    findFieldById(file, read.id)?.properties?.some(isOther) === true &&
    findAllReferences(file).some(({ reference }) => reference.ref === shared?.id)
  );
};

/** Keywords that may differ from the definition. */
const ofThePlace: ReadonlySet<string> = new Set(
  'id name code required compositeKey sample examples sources quorvelanMeta isActivated arrayItem subschema'.split(' '),
);

/** Values may have an empty list of fields, too. */
const isPlainValue = (target: TargetConfigs, field: Field): boolean =>
  isBlank(field.properties) && checkIsTypeScalar(target, typeOf(field));
