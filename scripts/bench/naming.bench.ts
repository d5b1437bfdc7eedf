/*
 * Measures how long it takes to apply naming conventions to a whole model in a window's store. The
 * document is shown first, then the convention is set, and both must precede the applying, which
 * works on the state in the store. It is timed once, without a median.
 */
import { readNamingOptions } from '../../modelling/names/conventions/namingOptions.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import type { Host } from '../../ui/host/host.ts';
import { showDocument } from '../../ui/lifecycle/opening/showDocument.ts';
import { applyNamingConventions } from '../../ui/naming/applyNamingConventions.ts';
import { namingConventionChanged } from '../../ui/store/options.ts';
import { createWindowStore } from '../../ui/store/store.ts';
import { formatTime, type Measure } from './measure.ts';

/**
 * The vocabulary is added after the options are read and has 5,000 entries, such as "collection 7"
 * with "C7".
 */
const convention = {
  ...readNamingOptions({
    nameCoupling: 'businessToTechnical',
    businessToTechnicalConversion: { caseType: 'upperSnake', removeVowels: true, invalidCharacters: 'remove' },
  }),
  vocabulary: Array.from({ length: 5000 }, (_, index) => ({ business: `collection ${index}`, technical: `C${index}` })),
};

export const measures: readonly Measure[] = [1250, 5000].map((count) => ({
  name: `applying naming conventions to ${count} entities, their boxes measured anew (goal at 5000: 2 s)`,
  run: async () => {
    // The host is an empty object, so this works only while the dispatched actions call none of
    // its methods.
    const { dispatch } = createWindowStore({ services: { host: {} as Host } });
    dispatch(showDocument({ document: createLargeModel(count) }));
    dispatch(namingConventionChanged(convention));
    const start = performance.now();
    await dispatch(applyNamingConventions({ applyTo: 'entire_model' }));
    return formatTime(performance.now() - start);
  },
}));
