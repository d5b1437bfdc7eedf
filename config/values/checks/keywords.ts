/*
 * Turns one property's value into marks, where true or a message name means wrong. The keyword
 * selects the check: names, samples, typed values and index faults are handed to their own
 * modules, and other keywords fall back to the target's table of expressions. Branches that start
 * with the descriptor's mark keep its message and skip their own test once it is set; those that
 * leave it out decide alone. Some branches also mark related entries, such as the business name or
 * the items of a list.
 */
import { checkFeature } from '../../features/features.ts';
import { polyglotTargetKey } from '../../polyglotTargetKey.ts';
import { listOrEmpty } from '../../../model/objects.ts';
import { breaksExpression, isExpression } from './expressions.ts';
import { findFaultsOfRow } from './indexKeys.ts';
import { checkBusinessNameAgain, checkName, isJsonText } from './names.ts';
import { type CheckingTarget, isFilledText, type Mark, type Marks, type PropertyCheck } from './propertyCheck.ts';
import { validateSample } from './samples.ts';
import { breaksNumberType, checkPropertiesByType, checkValues } from './typedValues.ts';

/** The rules that follow from a property's meaning. `mark` is the result of its descriptor's own tests. */
export const checkByKeyword = (check: PropertyCheck, mark: Mark): Marks => {
  const { target, descriptor, data, value } = check;
  const keyword = descriptor.fieldKeyword ?? '';
  const only = (result: Mark): Marks => ({ [keyword]: result });

  switch (keyword) {
    case 'modelName':
    case 'collectionName':
    case 'name': {
      const marks = checkName({ ...check, hasTechnicalName: isFilledText(data['code']) });
      // Other marks, such as the one for sampleName, are kept. Inside a JSON text checkName
      // returns nothing, which counts as correct here.
      return { ...marks, ...only(mark || singleMark(marks[keyword])) };
    }
    case 'code':
      return checkTechnicalName(check, mark);
    case 'pattern':
      // An empty pattern is marked too, since isExpression refuses empty text.
      return only(!isExpression(value));
    case 'sample':
      return only(mark || validateSample({ target, field: data, value }));
    case 'default':
      // An expression that the database computes can't be compared with the field's type, so only
      // the descriptor's mark counts for it.
      return only(mark || (!isComputed(target, value) && validateSample({ target, field: data, value })));
    case 'const':
      return only(checkPropertiesByType({ target, field: data, value }));
    case 'enum': {
      const enums = checkValues({ target, field: data, values: listOrEmpty(value) }, descriptor);
      // One wrong entry marks the whole list, unlike for examples, where only the entry is marked.
      return { ...only(mark || enums.some(Boolean)), enums };
    }
    case 'examples':
      return {
        ...only(mark),
        exampleItems: checkValues({ target, field: data, values: listOrEmpty(value) }, descriptor),
      };
    case 'key': {
      const { maxLength = Infinity }: { readonly maxLength?: number } = descriptor.validation ?? {};
      const isTooLong = Array.isArray(value) && value.length > maxLength;
      // The checked value replaces the one in data, which may be older while a person types. With
      // a maxLength of 1, two keys are marked whatever their kinds.
      return only(isTooLong || findFaultsOfRow({ ...data, key: value }, check.dbVersion)['key'] !== undefined);
    }
    case 'unique':
    case 'sparse':
    case 'expireAfterSeconds': {
      // A fault is looked up under this property's own keyword: setting unique on a hashed index
      // marks unique, not key.
      const fault = findFaultsOfRow({ ...data, [keyword]: value }, check.dbVersion)[keyword];
      return only(mark || breaksTableExpression(check) || fault !== undefined);
    }
    case 'length':
    case 'precision':
    case 'scale':
      // For a numeric property 10.5 is marked, while empty text converts to 0 and passes.
      return only(mark || (descriptor.fieldType === 'numeric' && !Number.isInteger(Number(value))));
    case 'bucketSize':
      // Negating the comparison also marks text that isn't a number, because NaN > 0 is false.
      return only(!(Number(value) > 0));
    case 'multipleOf':
    case 'divisibleBy':
    case 'minimum':
    case 'maximum':
      return only(breaksNumberType({ target, field: data, value }));
    case 'unit':
    case 'nonKeyAttributes':
    case 'compositeKey':
      return only(mark);
    default:
      return only(mark || breaksTableExpression(check));
  }
};

/**
 * Whether a database computes the default for each row: `NEXT VALUE FOR s`, `s.NEXTVAL`, `year(getdate())`, `1 + 1`.
 * That is only for targets with scripts in SQL, and for models that such targets derive from.
 */
const isComputed = (target: CheckingTarget, value: unknown): boolean =>
  typeof value === 'string' &&
  /\(.*\)|\w\s*[-+*/%]\s*\w|^next value for\s|^\S+\.nextval$|^current[ _]/is.test(value.trim()) &&
  Number.isNaN(Number(value)) &&
  (checkFeature(target, 'enableForwardEngineering.ddl') || target.target?.link === polyglotTargetKey);

const checkTechnicalName = (check: PropertyCheck, mark: Mark): Marks => {
  const businessName = checkBusinessNameAgain({ ...check, hasTechnicalName: true });
  // Inside a JSON text the target's rules for names don't apply, so only the descriptor's mark is
  // left for the code.
  if (mark || (check.parent && isJsonText(check.target, check.parent))) return { ...businessName, code: mark };
  return { ...businessName, code: false, ...checkName({ ...check, hasTechnicalName: false }) };
};

/**
 * Reduces a list of marks to one: [false, true] becomes true, and a missing mark becomes false.
 */
const singleMark = (mark: Marks[string] | undefined): Mark =>
  typeof mark === 'object' ? mark.some(Boolean) : (mark ?? false);

/**
 * Without a table, or without an entry for the keyword, nothing is marked.
 */
const breaksTableExpression = ({ target, descriptor, value }: PropertyCheck): boolean =>
  breaksExpression(target.validationConfigJSON.validationRegularExpressions?.[descriptor.fieldKeyword ?? ''], value);
