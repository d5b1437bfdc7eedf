import { textOf } from '../model/objects.ts';
import type { TargetConfigs } from './target.ts';

/**
 * The dialect in which the application itself writes the target's scripts. Nothing if a plugin does, or if there are
 * none.
 */
export const getWrittenDialect = ({
  forwardEngineeringConfig,
}: Pick<TargetConfigs, 'forwardEngineeringConfig'>): string | undefined =>
  textOf(forwardEngineeringConfig?.['ddlType'])?.toLowerCase() || undefined;
