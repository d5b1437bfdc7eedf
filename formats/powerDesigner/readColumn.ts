/*
 * Turns one attribute, column or domain into the row that a parsed SQL script would give. The
 * written type is split by `readType` and looked up in the target by `findType`. Sizes, limits and
 * choices then come from the object's own texts, with the type as a fallback. A type that can't be
 * found never stops the reading: the column gets the target's default type, a warning, and a line
 * in its comments.
 */
import { toExactNumber } from '../../common/bson/longNumbers.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { ownValue } from '../../model/objects.ts';
import { getDefaultType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { sqlNames } from '../erDiagrams/sqlNames.ts';
import type { ParsedRow } from '../sql/parsedDdl.ts';
import { describeSqlType } from '../sql/sqlTypes.ts';
import { largeTexts } from '../sql/toModel/columnTypes.ts';
import { declares, getFieldDescriptors } from '../sql/toModel/fitValues.ts';
import { findType, readType } from './findType.ts';
import type { PdObject } from './parseFile.ts';
import { isFlagged, nameOf, type PdReading, readNotes } from './pdReading.ts';

interface Column {
  readonly object: PdObject;
  /** The name of its table, for warnings about an unknown type. */
  readonly owner: string;
  /** The name that keys and other parts of the table use. */
  readonly code: string;
}

/** Reads an attribute, a column or a domain as a column of a script. */
export const readColumn = (reading: PdReading, { object, owner, code }: Column): ParsedRow => {
  const { target, isPhysical, warnings, getId } = reading;
  const { texts } = object;
  const written = texts.get('DataType') ?? '';
  const type = readType(written, isPhysical);
  const found = written ? findType(target, type, isPhysical) : undefined;
  const notes = readNotes(object);
  // An empty `ListOfValues` counts as absent, so the values in the type are tried next.
  const choices = readChoices(texts.get('ListOfValues') || listValues(written));
  // The order lets the values of a found type replace the empty ones.
  const targetType = found ? { values: {}, ...found } : { type: getDefaultType(target), values: {} };
  const hasEnum = declares(getFieldDescriptors(target, targetType), 'enum');
  // An enum has no place for labels. One labelled choice is enough to put all choices in the
  // comments as well.
  const isInEnum = hasEnum && choices.every(({ label }) => !label);
  const comments = [notes.comments, ...(isInEnum ? [] : choices.map(describeChoice))];
  if (!found) {
    const words = {
      name: nameOf(object),
      collectionName: owner,
      dataType: written,
      defaultType: getDefaultType(target),
    };
    // Each pair has the text for the log first and the one for the column's comments second.
    const [inLog, inComments] = written ? unknownTexts : missingTexts;
    warnings.push({ message: getTargetText(target, inLog, words).trim() });
    comments.push(getTargetText(target, inComments, words));
  }

  const sqlName = ownValue(sqlNames, type.name) ?? type.name;
  const typeData = describeSqlType(sqlName) ?? { type: 'string' };
  // The text `Length` outranks a size in the type. The test is for undefined, so a written 0
  // counts. `Precision` holds the digits after the point: 10 and 2 become precision 10 and scale
  // 2.
  const length = toNumber(texts.get('Length')) ?? type.length;
  const scale = toNumber(texts.get('Precision')) ?? type.scale;
  // The length serves as precision too. A numeric type with a length but no scale gets scale 0, so
  // that 10 alone means whole numbers of ten digits.
  return {
    ...notes,
    id: getId(object),
    name: code,
    // A size in the file counts, and not the default one of money.
    type: sqlName === 'money' && length !== undefined ? 'decimal' : sqlName,
    quorvelanTypeData: typeData,
    targetType,
    ...(written.endsWith('[]') && { array_type: '[]' }),
    length,
    precision: length,
    scale: scale ?? (typeData.type === 'numeric' && length !== undefined ? 0 : undefined),
    // Without a length, the target's type must hold any value, such as a picture.
    hasMaxLength: type.hasMaxLength || largeTexts.has(sqlName) || (!written && length === undefined) || undefined,
    required: isFlagged(object, 'Mandatory'),
    ...((isFlagged(object, 'Identity') || /\b(?:identity|auto_increment)\b/i.test(written)) && { identity: {} }),
    minimum: toLimit(texts.get('LowValue')),
    maximum: toLimit(texts.get('HighValue')),
    default: texts.get('DefaultValue') || undefined,
    expression: texts.get('ComputedExpression') || undefined,
    ...(hasEnum && { enum: choices.map(({ value }) => value) }),
    comments: comments.filter(Boolean).join('\n'),
    ...(texts.get('Displayed') === '0' && { vodaravoOnly: true }),
  };
};

const unknownTexts = [
  'RE_COULD_NOT_MAP_POWER_DESIGNER_DATA_TYPE_FOR_ATTRIBUTE_MESSAGE',
  'RE_COULD_NOT_MAP_POWER_DESIGNER_DATA_TYPE_MESSAGE',
] as const;
const missingTexts = [
  'RE_COULD_NOT_MAP_ABSENT_POWER_DESIGNER_DATA_TYPE_FOR_ATTRIBUTE_MESSAGE',
  'RE_COULD_NOT_MAP_ABSENT_POWER_DESIGNER_DATA_TYPE_MESSAGE',
] as const;

/**
 * A value that a column may have.
 */
interface Choice {
  readonly value: string;
  readonly label: string;
}

/**
 * "o" with the label "open" becomes "o: open".
 */
const describeChoice = ({ value, label }: Choice): string => (label ? `${value}: ${label}` : value);

/** One choice per line, with its label behind a tab. */
const readChoices = (written: string): readonly Choice[] =>
  written.split('\n').flatMap((line) => {
    // Trimming also removes the carriage return of Windows line ends. Parts behind a second tab
    // are dropped, and so are lines without a value.
    const [value = '', label = ''] = line.split('\t').map((part) => part.trim());
    return value ? [{ value, label }] : [];
  });

/** Some databases have the values in the type: "enum('open','it''s over')". */
const listValues = (type: string): string =>
  /^(?:enum|set)\b/i.test(type)
    ? [...type.matchAll(/'((?:[^']|'')*)'/g)].map(([, value = '']) => value.replaceAll("''", "'")).join('\n')
    : '';

/**
 * The written text is passed on, not the number it was tested as, because a double can't hold all
 * long integers exactly.
 */
const toLimit = (written = ''): number | string | undefined =>
  toNumber(written) === undefined ? undefined : toExactNumber(written.trim());

/**
 * `Number('')` is 0, so an empty text has to become NaN first. Words and infinity give undefined.
 */
const toNumber = (written: string | undefined): number | undefined => {
  const number = written ? Number(written) : Number.NaN;
  return Number.isFinite(number) ? number : undefined;
};
