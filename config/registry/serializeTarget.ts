import type { TargetConfigs, ValidationConfig } from '../target.ts';

/** A target's configuration as JSON. Plugins are written in this form, and built targets are cached in it. */
export const serializeTarget = (configs: TargetConfigs): TargetConfigs => ({
  ...configs,
  validationConfigJSON: serializeValidation(configs.validationConfigJSON),
});

export const deserializeTarget = (configs: TargetConfigs): TargetConfigs => ({
  ...configs,
  validationConfigJSON: deserializeValidation(configs.validationConfigJSON),
});

/** Patterns with flags become regular expressions. Those without flags stay texts, without their slashes. */
export const deserializeValidation = (validation: ValidationConfig): ValidationConfig =>
  mapPatterns(validation, (pattern) => {
    const [, body, flags] = (typeof pattern === 'string' && /^\/([\s\S]+)\/([a-z]*)$/.exec(pattern)) || [];
    if (body === undefined) return pattern;
    return flags ? new RegExp(body, flags) : body;
  });

const serializeValidation = (validation: ValidationConfig): ValidationConfig =>
  mapPatterns(validation, (pattern) => {
    if (typeof pattern === 'string') return pattern;
    return `/${pattern.source}/${pattern.flags}`;
  });

const mapPatterns = (
  validation: ValidationConfig,
  change: (pattern: RegExp | string) => RegExp | string,
): ValidationConfig => {
  const patterns = validation.validationRegularExpressions;
  if (!patterns) return validation;
  return {
    ...validation,
    validationRegularExpressions: Object.fromEntries(
      Object.entries(patterns).map(([name, pattern]) => [name, change(pattern)]),
    ),
  };
};
