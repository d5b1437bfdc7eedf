/*
 * Loads the model watcher on demand, once the feature starts.
 */
import type { Feature } from '../frame/feature.ts';

export const validationFeature: Feature = {
  start: ({ host, store }) => void import('./watchModel.ts').then(({ watchModel }) => watchModel({ host, store })),
};
