import type { TargetConfigs } from '../../config/target.ts';
import { ownValue } from '../../model/objects.ts';
import { isPolyglotTarget } from '../../modelling/polyglot/links.ts';
import type { KindType } from '../drafts/typeOfKind.ts';
import { findNamedType } from '../erDiagrams/findNamedType.ts';
import { sqlNames } from '../erDiagrams/sqlNames.ts';
import { logicalTypes, physicalTypes, typeNames } from './typeTables.ts';

/** A type as the file has it: "VA20" of a conceptual model, "varchar(20)" of a physical one. */
export interface PdType {
  /** In lower case, without sizes. */
  readonly name: string;
  readonly length?: number | undefined;
  readonly scale?: number | undefined;
  /** The database's largest size: "varchar(max)". */
  readonly hasMaxLength: boolean;
}

export const readType = (written: string, isPhysical: boolean): PdType => {
  // Names of databases may end in digits themselves: "datetime2".
  const sizes = inBrackets.exec(written) ?? (isPhysical ? undefined : /(\d+)(?:,(\d+))?$/.exec(written));
  const [length, scale] = [sizes?.[1]?.replace('*', mostDigits), sizes?.[2]].map((digits) =>
    digits ? Number(digits) : undefined,
  );
  const [, code = ''] = /^([A-Z]+)(?:\d+(?:,\d+)?)?$/i.exec(written) ?? [];
  const name = (isPhysical ? undefined : ownValue(typeNames, code.toUpperCase())) ?? written.replaceAll(sidelines, ' ');

  return {
    name: name.replaceAll(/\s+/g, ' ').trim().toLowerCase(),
    length,
    scale,
    hasMaxLength: /\(max\)/i.test(written),
  };
};

/** "(20)", "(20 char)", "(10,2)", "(*,2)", but neither "(1M)" nor the digits of "interval day(2) to second(6)". */
const inBrackets = /(?<!\binterval\b.*)\((\d+|\*)(?:\s*,\s*(\d+))?\s*(?:char|byte|octets|codeunits\d+)?\s*\)/i;
/** Of the database that writes a star for them. */
const mostDigits = '38';

const sidelines =
  /\([^()]*\)|\[\]$|[<>]|(?<=\binterval\b).*|\bcharacter set \w+|\b(?:not )?casespecific\b|\b(?:unsigned|signed|zerofill|identity|auto_increment)\b/gi;

/** The target's type for it. Nothing where no type is called anything like it. */
export const findType = (target: TargetConfigs, { name, scale }: PdType, isPhysical: boolean): KindType | undefined => {
  const table = isPhysical ? physicalTypes : logicalTypes;
  const [type, mode] = (isPolyglotTarget(target) && ownValue(table, name)) || [];
  if (type) return { type, ...(mode && { values: { mode } }) };

  // What somebody has made, with digits behind a point, is a number.
  return (
    findNamedType(target, ownValue(sqlNames, name) ?? name) ?? (scale ? findNamedType(target, 'numeric') : undefined)
  );
};
