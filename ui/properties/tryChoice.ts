import type { SelectedItem } from '../../model/selectedItem.ts';
import { giveBack, rememberChoice, type TriedChoice } from '../../modelling/edits/triedChoices.ts';
import { editFields } from '../editing/fields/editFields.ts';
import { createSlice } from '../store/slice.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';

interface TriedValue extends TriedChoice {
  /** The value that was replaced. */
  readonly from: string;
}

/** The last choices of each control. */
type TriedChoices = ReadonlyMap<string, readonly TriedValue[]>;

declare module '../store/state.ts' {
  interface WindowState {
    readonly triedChoices: TriedChoices;
  }
}

interface Tried {
  readonly control: string;
  readonly choice: TriedValue;
}

const noChoices: TriedChoices = new Map();

const slice = createSlice('triedChoices', noChoices, {
  choiceTried: (known, { control, choice }: Tried): TriedChoices => {
    const others = [...known].filter(([key]) => key !== control);
    const choices = [...(known.get(control) ?? []).slice(1 - mostChoices), choice];
    return new Map([...others.slice(1 - mostControls), [control, choices]]);
  },
});

const mostControls = 500;
const mostChoices = 20;

interface Choice {
  readonly selected: SelectedItem;
  /** Names the control among all of the model. */
  readonly place: string;
  readonly from: unknown;
  readonly to: unknown;
}

/**
 * Gives a control another value. With one that it had before, what went with that comes back, as far as nothing new
 * stands there.
 */
export const tryChoice = ({ selected, place, ...values }: Choice, change: Thunk<unknown>): Thunk =>
  function tryChoiceAction(dispatch, getState) {
    const { mainModel: before, triedChoices } = getState();
    dispatch(change);
    const { mainModel: made } = getState();
    const from = nameValue(values.from);
    const to = nameValue(values.to);
    if (made === before || from === to) return;

    // Only objects have ids that no other model has.
    const control = `${before.id}/${place}`;
    const known = triedChoices.get(control) ?? [];
    const tried = known.slice(known.findLastIndex((each) => each.from === to));
    if (tried[0]?.from === to) {
      const target = getTarget(getState());
      const model = giveBack({ target, model: made }, { tried, present: before });
      const isField = selected.path.length > 1;
      dispatch(editFields([isField ? selected.path.slice(0, -1) : selected.path], () => model));
    }
    dispatch(slice.actions.choiceTried({ control, choice: { from, ...rememberChoice(before, getState().mainModel) } }));
  };

/** An empty control has one value, whichever way the model says so. */
const nameValue = (value: unknown): string => JSON.stringify(value || null);
