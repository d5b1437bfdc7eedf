/*
 * Measures listing and searching the rows of a field picker. The model is made beforehand and
 * shared by the runs, but each run builds the picker's tree anew, so its cost is part of both
 * results.
 */
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import { createPickerTree, findPickerRows, listPickerRows } from '../../ui/frame/fieldPicker/pickerRows.ts';
import { medianTime, type Measure } from './measure.ts';

export const measures: readonly Measure[] = [1250, 5000].flatMap((count) => [
  {
    name: `opening a picker of all fields of ${count} entities`,
    run: () => {
      const { model } = createLargeModel(count);
      return medianTime(() => listPickerRows(createPickerTree({ target, model }), new Set()), 3);
    },
  },
  {
    name: 'the first search in it, for a name that none has',
    run: () => {
      const { model } = createLargeModel(count);
      return medianTime(() => findPickerRows(createPickerTree({ target, model }), 'nowhere'), 3);
    },
  },
]);
