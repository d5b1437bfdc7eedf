import type { ReadFile } from './channels.ts';

/**
 * Sorts files so that each comes after those that it refers to. Files that refer to each other come last, in their
 * given order.
 */
export const inReferenceOrder = (files: readonly ReadFile[]): readonly ReadFile[] => {
  const nameOf = ({ result }: ReadFile) => result.parts.collections?.[0]?.collectionName;
  const ordered = files.filter(({ result }) => !result.references?.length);
  let waiting = files.filter(({ result }) => result.references?.length);

  while (waiting.length > 0) {
    const names = new Set(waiting.map(nameOf));
    const isReady = (file: ReadFile) =>
      file.result.references?.every((name) => name === nameOf(file) || !names.has(name));
    if (!waiting.some(isReady)) break;
    ordered.push(...waiting.filter(isReady));
    waiting = waiting.filter((file) => !isReady(file));
  }
  return [...ordered, ...waiting];
};
