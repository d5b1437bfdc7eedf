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
  const sizes =
    /\((\d+)(?:\s*,\s*(\d+))?[^()]*\)/.exec(written) ?? (isPhysical ? undefined : /(\d+)(?:,(\d+))?$/.exec(written));
  const [length, scale] = [sizes?.[1], sizes?.[2]].map((digits) => (digits ? Number(digits) : undefined));
  const [, code = ''] = /^([A-Z]+)(?:\d+(?:,\d+)?)?$/i.exec(written) ?? [];
  const name =
    (isPhysical ? undefined : ownValue(typeNames, code.toUpperCase())) ??
    written.replaceAll(/\([^()]*\)|[<>]|\b(?:unsigned|signed|zerofill|identity|auto_increment)\b/gi, ' ');

  return {
    name: name.replaceAll(/\s+/g, ' ').trim().toLowerCase(),
    length,
    scale,
    hasMaxLength: /\(max\)/i.test(written),
  };
};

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
