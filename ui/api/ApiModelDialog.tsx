/*
 * Lets a person pick the entities of the open model that go into an API model, along with a
 * template, a version and a reference kind. The check tree holds the chosen entities and local
 * state holds the other answers, until submitting joins them into one ApiChoices object for
 * onAnswer. Cancelling goes through onAnswer too, and exportToApiTarget stops when it gets no
 * choices. No model is read or changed here; a bad template path shows only once openTemplate
 * reads it.
 */
import { useState } from 'react';
import { getTargetText, getText } from '../../config/texts/getText.ts';
import { getChosenEntities } from '../frame/checkTree/checkTree.ts';
import { CheckTree, ChosenCount, useCheckTree } from '../frame/checkTree/CheckTree.tsx';
import { convertModelToTree } from '../frame/checkTree/modelNodes.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { chooseFileToOpen } from '../frame/dialogs/files/chooseFiles.ts';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { getTargetVersions } from '../lifecycle/newModel/newModelDialog.ts';
import { Choice } from '../look/Choice.tsx';
import { ToolButton } from '../look/ToolButton.tsx';
import { getTarget } from '../store/targets.ts';
import './api.css';
import { joinsSchemas, type ApiChoices } from './generateApi.ts';

/**
 * 'resolved' exists only in this dialog: submit turns it into an undefined referencePath, which
 * means copies. The constant tuples also give the references state its type, so a new kind has to
 * fit ApiChoices as well.
 */
const referenceKinds = [
  ['resolved', getText('MODAL_WINDOW___RESOLVE_REFERENCE')],
  ['relative', getText('API_MODEL___KEEP_RELATIVE')],
  ['absolute', getText('API_MODEL___KEEP_ABSOLUTE')],
] as const;

export const ApiModelDialog = ({
  request: { apiTarget },
  onAnswer,
}: DialogProps<Pick<ApiChoices, 'apiTarget'>, ApiChoices>) => {
  const dispatch = useWindowDispatch();
  const target = useWindowState(getTarget);
  const model = useWindowState(({ mainModel }) => mainModel);
  // Everything starts checked. Relationships are listed only if the API target joins schemas and
  // the model has no graph connections: with three relationships and no connections they are
  // listed, with a single connection they aren't.
  const tree = useCheckTree(
    () =>
      convertModelToTree({
        target,
        model,
        withViews: true,
        withGraphConnections: true,
        // An edge is its relationship too, and is listed once.
        withRelationships: joinsSchemas(apiTarget) && !model.graphConnections?.length,
        disableDeactivatedItems: true,
        disableDeactivatedViews: true,
      }),
    { checkedAll: true },
  );
  // The versions are those of the API target, not of the open model's target.
  const { versions, usual } = getTargetVersions(apiTarget);
  const [version, setVersion] = useState(usual);
  // The inner hook runs on each render, as hooks must, but useState takes only its first value. A
  // later change of the option therefore doesn't overwrite what was typed.
  const [template, setTemplate] = useState(useWindowState(({ options }) => options.paths.apiTemplatePath));
  const [references, setReferences] = useState<(typeof referenceKinds)[number][0]>('resolved');

  const title = `${getText('MAIN_MENU___EXPORT_API_SCHEMA')}: ${apiTarget.target.name}`;
  const templateText = getText('MODAL_WINDOW___API_TEMPLATE');
  // If the chooser gives no path, the template stays as it was.
  const browse = async () =>
    setTemplate((await dispatch(chooseFileToOpen({ title: templateText, category: 'models' }))) ?? template);
  // The check is repeated here because the modal gets submit directly, apart from the button's
  // isReady. A template of blanks is trimmed to '', so openTemplate starts from an empty model.
  // The version is sent even with a template, where openTemplate ignores it.
  const submit = () =>
    tree.state.checked.size > 0 &&
    onAnswer({
      apiTarget,
      ids: getChosenEntities(tree.state),
      template: template.trim(),
      version,
      referencePath: references === 'resolved' ? undefined : references,
    });
  // The version choice shows only while the template is blank. Its state outlives the hiding, so
  // clearing the template brings back the earlier pick.
  return (
    <Modal
      title={title}
      width={600}
      onCancel={onAnswer}
      onSubmit={submit}
      footer={
        <ModalButtons
          action={getText('LINKED_FILE___CONTINUE')}
          isReady={tree.state.checked.size > 0}
          onCancel={onAnswer}
        >
          <ChosenCount tree={tree} />
        </ModalButtons>
      }
    >
      <div className="modal-body">
        <CheckTree tree={tree} label={title} />
      </div>
      <div className="api-choices">
        <span className="secondary">{getText('MODAL_WINDOW___PROVIDE_TEMPLATE_TO_GENERATE_SCHEMA')}</span>
        <span className="values">
          <input
            className="input"
            aria-label={templateText}
            placeholder={getText('MODAL_WINDOW___DO_NOT_USE_TEMPLATE')}
            value={template}
            onChange={(event) => setTemplate(event.target.value)}
          />
          <ToolButton icon="folderOpen" text={getText('LINKED_FILE___BROWSE')} onPress={() => void browse()} />
        </span>
        <span className="values">
          <Choice
            label={getText('API_MODEL___SCHEMAS')}
            value={references}
            choices={referenceKinds}
            onChange={setReferences}
          />
          {template.trim() === '' && (
            <Choice
              label={getTargetText(target, 'PROPERTIES_PANE___DB_VERSION')}
              value={version}
              choices={versions.map((each) => [each, each])}
              onChange={setVersion}
            />
          )}
        </span>
      </div>
    </Modal>
  );
};
