import { isRecord, ownValue } from '../../model/objects.ts';

/**
 * Whether a dotted path leads to the value. In a list, a step is "[*]" for some element, "[?]" for each, "[+]" for
 * exactly one, or the place of one, as in "[0]".
 */
export const checkSourceByPath = (value: unknown, path: string, source: unknown): boolean => {
  if (path === '') return source === value;

  const [step = '', ...rest] = path.split('.');
  const leadsOn = (below: unknown): boolean => checkSourceByPath(value, rest.join('.'), below);
  if (!Array.isArray(source)) return isRecord(source) && leadsOn(ownValue(source, step));

  if (step === '[*]') return source.some(leadsOn);
  if (step === '[?]') return source.every(leadsOn);
  if (step === '[+]') return source.filter(leadsOn).length === 1;
  return /^\[\d+\]$/.test(step) && leadsOn(source[Number(step.slice(1, -1))]);
};
