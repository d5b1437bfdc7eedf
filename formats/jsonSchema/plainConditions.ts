import type { Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id } from '../../model/ids.ts';
import { isBlank, pick } from '../../model/objects.ts';
import { flattenChoices } from '../../modelling/convert/flattenChoices.ts';
import { isChoice, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { isReference } from '../../modelling/navigation.ts';
import { copySubschema, type JsonSchema } from './jsonSchema.ts';
import type { Place } from './reading.ts';
import type { Values } from './readKeywords.ts';
import { addChildren, readOwn, warnOfLostTypes } from './readOwnField.ts';
import { getTypeNames } from './readType.ts';
import { getStandardType } from './standardTypes.ts';

type Read = (schema: JsonSchema, place: Place, role: Values) => Field;

/** For a model without conditions: what only some documents have becomes optional, as in a derived model. */
export const withoutConditions = (fields: readonly Field[], place: Place, read: Read): readonly Field[] => {
  const resolve = createResolver(place, read);
  const joinTypes = (one: Field, other: Field): Field => createForBoth(one.name, [one, other].map(resolve), place);
  const given = withChoicesLast(fields);
  const flat = flattenChoices(given, { resolve, joinTypes, isKept: isChoice });
  return flat === given ? fields : withChoicesLast(flat);
};

const withChoicesLast = (fields: readonly Field[]): readonly Field[] =>
  fields.toSorted((one, other) => Number(isChoice(one)) - Number(isChoice(other)));

/** Reads the definition of a reference as if it stood there: inside of a JSON text, fields have other types. */
const createResolver = (place: Place, read: Read): ((item: TreeItem) => TreeItem) => {
  const { reading, entered = [] } = place;
  const contents = new Map<Id, Field>();
  return (item) => {
    const found = isReference(item) && reading.findSubschema(item.$ref ?? '');
    if (!found || entered.includes(found)) return item;

    const known = contents.get(item.id);
    if (known) return { ...known, id: item.id };
    const inside = { ...place, entered: [...entered, found], isOfAll: true };
    const content = read(copySubschema(found), inside, pick(item, ['subschema', 'arrayItem']));
    // As an alternative of a field, it is still that field's content.
    for (const id of [item.id, getAssociatedId('alternative', item.id)]) contents.set(id, content);
    return { ...content, id: item.id };
  };
};

/** A field for values of all these types. What is in them follows as a choice. */
const createForBoth = (name: string | undefined, both: readonly TreeItem[], place: Place): Field => {
  const { reading } = place;
  const parts = both.flatMap((item): readonly TreeItem[] => item.multipleTypes ?? [item]);
  const names = parts.flatMap((field) => {
    // A definition that contains itself.
    const found = isReference(field) && reading.findSubschema(field.$ref ?? '');
    if (found) return getTypeNames(reading, found);
    const { type, ...limits } = getStandardType(reading.target, field);
    return type && isBlank(limits) ? type : typeOf(field);
  });
  const types = names.includes('any') ? ['any'] : [...new Set(names)];
  const own = readOwn({ type: types }, types, place);
  const properties = both.flatMap((item) => item.properties ?? []);
  warnOfLostTypes({ ...own, name, properties }, types, reading);
  return { ...own, ...addChildren(own, [], reading) };
};
