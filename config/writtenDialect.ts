import { listRows, textOf } from '../model/objects.ts';
import type { TargetConfigs } from './target.ts';

/**
 * The dialect in which the application itself writes the target's scripts. Nothing if a plugin does, or if there are
 * none.
 */
export const getWrittenDialect = ({
  forwardEngineeringConfig,
}: Pick<TargetConfigs, 'forwardEngineeringConfig'>): string | undefined =>
  textOf(forwardEngineeringConfig?.['ddlType'])?.toLowerCase() || undefined;

/** All dialects in which the application writes scripts of the target: a person may choose another one than its own. */
export const listWrittenDialects = ({
  forwardEngineeringConfig,
}: Pick<TargetConfigs, 'forwardEngineeringConfig'>): readonly string[] => {
  const formats = [forwardEngineeringConfig, ...listRows(forwardEngineeringConfig?.['options'])];
  return [...new Set(formats.flatMap((format) => textOf(format?.['ddlType'])?.toLowerCase() || []))];
};
