import type { Classifier } from './weights.ts';

/** Whether features hold for a guess, or how much. Unknown features have no effect. */
export type Features<Name extends string> = Readonly<Partial<Record<Name, number | boolean | undefined>>>;

/** The probability that a guess is right. */
export const classify = <Name extends string>(
  features: Features<NoInfer<Name>>,
  { bias, weights }: Classifier<Name>,
): number => {
  let sum = bias;
  for (const name in features) sum += weights[name as Name] * Number(features[name as Name] ?? 0);

  const probability = 1 / (1 + Math.exp(-sum));
  if (Number.isFinite(probability)) return probability;

  const vector = Object.keys(weights).map((name) => Number(features[name as Name] ?? 0));
  throw new Error(
    `The result is not a number: ${probability}. The input vector that caused the error: ${vector.join(', ')}.`,
  );
};
