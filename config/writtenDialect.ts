import { listRows, textOf } from '../model/objects.ts';
import type { TargetConfigs } from './target.ts';

/**
 * The dialects in which the application itself writes scripts, by their `ddlType`. For a further one, the compiler asks
 * for its record in `modelling/columnTypes/dialectRules.ts`, its provider and its vocabulary.
 */
const writtenDialects = ['mssql', 'synapse', 'snowflake', 'redshift'] as const;

export type WrittenDialect = (typeof writtenDialects)[number];

export const readDialect = (ddlType: unknown): WrittenDialect | undefined => {
  const name = textOf(ddlType)?.toLowerCase();
  return writtenDialects.find((dialect) => dialect === name);
};

/**
 * The dialect in which the application itself writes the target's scripts. Nothing if a plugin does, or if there are
 * none.
 */
export const getWrittenDialect = ({
  forwardEngineeringConfig,
}: Pick<TargetConfigs, 'forwardEngineeringConfig'>): WrittenDialect | undefined =>
  readDialect(forwardEngineeringConfig?.['ddlType']);

/** All dialects in which the application writes scripts of the target: a person may choose another one than its own. */
export const listWrittenDialects = ({
  forwardEngineeringConfig,
}: Pick<TargetConfigs, 'forwardEngineeringConfig'>): readonly WrittenDialect[] => {
  const formats = [forwardEngineeringConfig, ...listRows(forwardEngineeringConfig?.['options'])];
  return [...new Set(formats.flatMap((format) => readDialect(format?.['ddlType']) ?? []))];
};
