import { toPlainError } from '../../common/messages/plainError.ts';
import { isCancellation } from '../../common/cancellation.ts';
import { checkFeature } from '../../config/features/features.ts';
import { getText } from '../../config/texts/getText.ts';
import { isReadFailure } from '../../formats/reading/readFailure.ts';
import type { ExternalFiles, ExternalModel } from '../../modelling/external/externalModel.ts';
import { readExternalModelsRecursively } from '../../modelling/external/readModels.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import { readLinkedText } from '../lifecycle/linked/linkedFiles.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { getModelOfExternalDataFromTarget } from './readByPlugin.ts';

/** These files and all that they stand on. Nothing comes back after a cancel, or when another model is open by then. */
export const readExternalDefinitionModels = (filePaths: readonly string[]): Thunk<Promise<ExternalFiles | undefined>> =>
  async function readExternalDefinitionModelsAction(dispatch, getState, { host }) {
    const { mainModel: model, targets, openFile } = getState();
    const target = getTarget(getState());
    const title = getText(target, 'EXTERNAL_DEFINITIONS___READING');

    const files = await dispatch(
      runLong({ title }, async ({ signal, report }) => {
        const { getModelOfExternalData } = await import('../../formats/external/readExternalFile.ts');
        const readText = (filePath: string): Promise<string> => {
          signal.throwIfAborted();
          report({ message: filePath });
          return dispatch(readLinkedText(filePath));
        };
        return readExternalModelsRecursively(filePaths, async (filePath): Promise<ExternalModel | string> => {
          // A circle leads back to the model as it is now, not as it was saved.
          if (filePath === openFile.path) return { filePath, typeOfJson: 'quorvelanSchema', jsonData: model, target };
          try {
            return await getModelOfExternalData(filePath, { model, target, targets, readText }).catch(
              async (error: unknown) => {
                if (!isReadFailure(error) || !checkFeature(target, 'externalDefinitionsFromTargetSchema')) throw error;
                return dispatch(getModelOfExternalDataFromTarget(filePath, await readText(filePath)));
              },
            );
          } catch (error) {
            if (isCancellation(error)) throw error;
            const data = toPlainError(error);
            host.main.push('log:write', {
              kind: 'error',
              title: 'Error during the updating external definitions',
              data,
            });
            return data.message;
          }
        });
      }),
    );
    return getState().openFile.session === openFile.session ? files : undefined;
  };
