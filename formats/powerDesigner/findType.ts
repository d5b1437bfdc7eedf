import type { TargetConfigs } from '../../config/target.ts';
import { ownValue } from '../../model/objects.ts';
import { isPolyglotTarget } from '../../modelling/polyglot/links.ts';
import type { KindType } from '../drafts/typeOfKind.ts';
import { findNamedType } from '../erDiagrams/findNamedType.ts';
import { sqlNames } from '../erDiagrams/sqlNames.ts';
import { logicalTypes, physicalTypes, typeNames } from './typeTables.ts';

/** A type in the file: "VA20" in a conceptual model, "varchar(20)" in a physical one. */
export interface PdType {
  /** The name in lower case, without sizes. */
  readonly name: string;
  readonly length?: number | undefined;
  readonly scale?: number | undefined;
  /** Whether it has the database's largest size: "varchar(max)". */
  readonly hasMaxLength: boolean;
}

export const readType = (written: string, isPhysical: boolean): PdType => {
  // The names of types may end with digits: "datetime2".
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
/** The highest precision in the database that writes a star for it. */
const mostDigits = '38';

const sidelines =
  /\([^()]*\)|\[\]$|[<>]|(?<=\binterval\b).*|\bcharacter set \w+|\b(?:not )?casespecific\b|\b(?:unsigned|signed|zerofill|identity|auto_increment)\b/gi;

/** The target's type for it. Nothing if there is no similar name. */
export const findType = (target: TargetConfigs, { name, scale }: PdType, isPhysical: boolean): KindType | undefined => {
  const table = isPhysical ? physicalTypes : logicalTypes;
  const [type, mode] = (isPolyglotTarget(target) && ownValue(table, name)) || [];
  if (type) return { type, ...(mode && { values: { mode } }) };

  // A user's own type with decimals is a number.
  return (
    findNamedType(target, ownValue(sqlNames, name) ?? name) ?? (scale ? findNamedType(target, 'numeric') : undefined)
  );
};
