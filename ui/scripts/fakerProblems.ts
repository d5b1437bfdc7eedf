import type { FakeRequest } from '../../common/channels/samples.ts';
import { hasSamples } from '../../formats/scripts/kinds.ts';
import { getEntityForForwardEngineering } from '../../model/forwardEngineering.ts';
import { listTrees } from '../../model/modelParts.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import type { Thunk } from '../store/store.ts';
import { getScriptRequest, type ScriptChoice } from './scriptRun.ts';

/** A line for each function that gave no value for the samples in a script. Such a field has its usual sample. */
export const findFakerProblems = (choice: ScriptChoice): Thunk<Promise<readonly string[]>> =>
  async function findFakerProblemsAction(_dispatch, getState, { host }) {
    const request = getScriptRequest(getState(), choice);
    const { target, model, ids, options = {} } = request;
    if (!hasSamples(request, options.additionalOptions)) return [];

    const { validateFakerFunctions } = await import('../../formats/samples/fakeData.ts');
    const evaluateFakes = (fakes: FakeRequest) => host.main.request('samples:evaluateFakes', fakes);
    const sampling = { target, model, evaluateFakes, fakerLocalization: options.fakerLocalization };
    const lines = [];
    for (const { id } of listTrees(model)) {
      // Nobody waits for this, and the functions of a closed model must not run beside those of the next.
      if (getState().mainModel.id !== model.id) return [];
      const collection = getEntityForForwardEngineering({ id, model }).entity;
      if (!collection || ids?.has(id) === false) continue;

      for (const { title, label, context } of await validateFakerFunctions({ ...sampling, collection })) {
        lines.push(`${title}: [${getNameInDatabase(collection)} ${label}] ${context}`);
      }
    }
    return lines;
  };
