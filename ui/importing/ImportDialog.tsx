/*
 * Lets a person gather the files of one import kind, set how they are read, and answers with a
 * request made from that. The whole state is one form object held by the dialog; its parts get the
 * form and a function that merges changes into it, and keep no copy of their own. Which parts
 * appear depends on the kind's description. Submitting may first ask about lineage, and the answer
 * carries the form along so that the same dialog can be opened again as it was left.
 */
import { useEffect, useId, useRef, useState, type DragEvent } from 'react';
import { getFileName } from '../../common/fileName.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { findText, getTargetText, type TextKey } from '../../config/texts/getText.ts';
import { findDialectOf, sqlDialects } from '../../formats/sql/dialectNames.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { chooseFilesToOpen, chooseFileToOpen } from '../frame/dialogs/files/chooseFiles.ts';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { listEntries } from '../frame/hook.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { findPathOfFile } from '../host/pageHost.tsx';
import { Check } from '../look/Check.tsx';
import { Dropdown } from '../look/Dropdown.tsx';
import { Icon } from '../look/Icon.tsx';
import { RadioGroup } from '../look/Radio.tsx';
import { ToolButton } from '../look/ToolButton.tsx';
import { chooseFileFrom } from '../remote/manager/chooseFileFrom.ts';
import { getTarget } from '../store/targets.ts';
import { importSteps } from './hooks.ts';
import { getEmptyForm, isSwitchOpen, toRequest, type ImportForm } from './importForm.ts';
import type { ImportAnswer, ImportQuestion } from './importFromMenu.ts';
import { importKinds, type ImportKind } from './importKinds.ts';
import { getLevelName, lineageDialog } from './questions.ts';

/**
 * What each part of the dialog gets. The parts read the form and never alter it in place.
 */
interface PartProps {
  readonly target: TargetConfigs;
  readonly kind: ImportKind;
  readonly form: ImportForm;
  /**
   * Only the named fields are replaced. A list such as `paths` or `steps` is replaced as a whole,
   * so a caller has to pass the old entries along with the new ones.
   */
  readonly change: (changes: Partial<ImportForm>) => void;
}

/** The files of one kind, and how they are to be read. */
export const ImportDialog = ({ request, onAnswer }: DialogProps<ImportQuestion, ImportAnswer>) => {
  const target = useWindowState(getTarget);
  // A question asked again brings the form of the last attempt, which wins over the empty one. It
  // is read on the first render only; a later change of `request.form` wouldn't reach the state.
  const [form, setForm] = useState(() => request.form ?? getEmptyForm(target));
  const kind = importKinds[request.kind];
  // Changes are merged into the newest state, not into the form of this render. So two calls in a
  // row, as after opening a file from elsewhere, both take effect.
  const part: PartProps = { target, kind, form, change: (changes) => setForm((now) => ({ ...now, ...changes })) };
  const dispatch = useWindowDispatch();
  const hasLineage = useWindowState(({ mainModel }) => mainModel.isLineageEnabled);
  // It governs the button and is checked again on submitting, since a form can also be submitted
  // with Enter.
  const isReady = form.paths.length > 0;
  const submit = async () => {
    // Kinds with 'asked' lineage get a dialog of its own here, those with 'offered' a checkbox
    // among the switches. Neither is needed once the model records lineage.
    const isAsked = kind.lineage === 'asked' && !hasLineage;
    // The empty object means that there was nothing to ask, and counts as consent below. Only a
    // cancelled question yields no answer.
    const answer = isAsked ? await dispatch(openDialog(lineageDialog, {})) : {};
    // Without an answer the dialog stays open with its form untouched. Otherwise the answer's
    // `enablesLineage` overrides the one in the form, but `again` keeps the form without it, so
    // that the question is put afresh next time.
    if (answer) onAnswer({ ...toRequest(request.kind, { ...form, ...answer }), again: { ...request, form } });
  };
  return (
    <Modal
      title={findText(target, kind.title) ?? ''}
      width={540}
      onCancel={onAnswer}
      onSubmit={() => isReady && void submit()}
      footer={
        <ModalButtons
          action={getTargetText(target, 'MODAL_WINDOW___REVERSE_ENGINEER')}
          isReady={isReady}
          onCancel={onAnswer}
        />
      }
    >
      <div className="modal-body importing">
        <Files {...part} />
        {kind.format === 'ddl' && <Dialect {...part} />}
        {kind.hasDestination && <Destination {...part} />}
        <Switches {...part} />
        {kind.notice && <p className="notice">{findText(target, kind.notice)}</p>}
      </div>
    </Modal>
  );
};

/**
 * Files arrive in three ways: chosen on this computer, opened from elsewhere or dropped. All of
 * them end in `add`, which keeps the rule on how many the kind takes.
 */
const Files = ({ target, kind, form: { paths, origins }, change }: PartProps) => {
  const dispatch = useWindowDispatch();
  const element = useRef<HTMLElement>(null);
  // Once there are files, Enter reads them. On the button that chooses them, it would ask for more.
  useEffect(() => {
    // The submit button lies outside this section, in the modal's footer, so it is looked up
    // through the surrounding form. Changing another field keeps the same `paths` array, and the
    // focus then stays where it is.
    if (paths.length > 0) element.current?.closest('form')?.querySelector<HTMLElement>('[type="submit"]')?.focus();
  }, [paths]);
  const { takesOneFile, openFrom, filter } = kind;
  // A kind for one file swaps it for the first new one. Otherwise the new paths join the old
  // without repeats: a.sql and b.sql plus b.sql and c.sql give a.sql, b.sql, c.sql. The list below
  // uses the paths as keys, so they have to be unique.
  const add = (added: readonly string[]) =>
    change({ paths: takesOneFile ? added.slice(0, 1) : [...new Set([...paths, ...added])] });
  const choose = async () => {
    const choice = {
      title: findText(target, kind.title),
      category: 'reverseEngineering',
      filters: [kind.filter],
    } as const;
    // Both ways are brought to a list here, though a cancelled choice of one file gives a list
    // holding undefined, and one of several files may give no list at all.
    const chosen = takesOneFile
      ? [await dispatch(chooseFileToOpen(choice))]
      : await dispatch(chooseFilesToOpen(choice));
    const added = chosen?.filter((path) => path !== undefined) ?? [];
    // A cancelled choice must not reach `add`, which for a kind of one file would replace the
    // present file with nothing.
    if (added.length > 0) add(added);
  };
  // `titleKey` comes from the kind's `openFrom`; a kind without it shows no button for this.
  const chooseFrom = async (titleKey: TextKey) => {
    const found = await dispatch(
      chooseFileFrom({ title: getTargetText(target, titleKey), filter, category: 'reverseEngineering' }),
    );
    if (!found) return;
    const { path, origin } = found;
    // The origin is kept under the file's path, beside `paths` rather than in it, so that the list
    // stays one of plain strings. Files without an origin get no entry.
    if (origin !== undefined) change({ origins: { ...origins, [path]: origin } });
    add([path]);
  };
  const drop = async (event: DragEvent) => {
    // Without this, the browser would open the dropped file in place of the page.
    event.preventDefault();
    // Keeps the drop from handlers of the elements around this section, which would otherwise get
    // the same files.
    event.stopPropagation();
    // The function given to `dispatch` gets the host as part of its third argument, and `dispatch`
    // hands back what it returns.
    const { main } = dispatch((_dispatch, _getState, { host }) => host);
    // The files are copied out of the event before anything is awaited, as browsers empty
    // `dataTransfer` once the event is over. The paths are looked up side by side and keep the
    // order of the files.
    const found = await Promise.all([...event.dataTransfer.files].map((file) => findPathOfFile(main, file)));
    // A file without a path is left out; the others are still added.
    add(found.filter((path) => path !== undefined));
  };
  // The handler for dragging over the section has to prevent the default too, or the browser would
  // never send it a drop.
  return (
    <section
      ref={element}
      className="import-files"
      onDragOver={(event) => event.preventDefault()}
      onDrop={(event) => void drop(event)}
    >
      {paths.length === 0 && (
        <p className="secondary">{getTargetText(target, takesOneFile ? 'IMPORT___NO_FILE' : 'IMPORT___NO_FILES')}</p>
      )}
      {paths.length > 0 && (
        <ul>
          {paths.map((path) => (
            <li key={path} className="list-row" title={path}>
              <Icon name="file" />
              <span className="name">{getFileName(path)}</span>
              <ToolButton
                icon="x"
                text={`${getTargetText(target, 'MODAL_WINDOW___REMOVE')} ${getFileName(path)}`}
                onPress={() => change({ paths: paths.filter((each) => each !== path) })}
              />
            </li>
          ))}
        </ul>
      )}
      <span className="values">
        <button type="button" className="button" data-autofocus onClick={() => void choose()}>
          {getTargetText(target, takesOneFile ? 'IMPORT___CHOOSE_FILE' : 'IMPORT___ADD_FILES')}
        </button>
        {openFrom && (
          <button type="button" className="button" onClick={() => void chooseFrom(openFrom)}>
            {getTargetText(target, 'MAIN_MENU___OPEN_FROM')}
          </button>
        )}
      </span>
    </section>
  );
};

/**
 * An empty `dialect` stands for the one that the script itself names, and is the first choice in
 * the list.
 */
const Dialect = ({ target, form, change }: PartProps) => {
  const id = useId();
  // Not every target has a dialect among the known ones. Then there is nothing to compare with,
  // and the note below never shows.
  const own = findDialectOf(target);
  // The note appears whenever the choice differs from the target's own dialect, so also while the
  // empty choice is set.
  const words = { target: target.target.name, dialect: own?.title ?? '' };
  return (
    <>
      <div className="property">
        <label htmlFor={id}>{getTargetText(target, 'IMPORT___DIALECT')}</label>
        <Dropdown
          id={id}
          value={form.dialect}
          choices={[
            ['', getTargetText(target, 'IMPORT___DIALECT_OF_SCRIPT')],
            ...sqlDialects.map(({ key, title }) => [key, title] as const),
          ]}
          onChange={(dialect) => change({ dialect })}
        />
      </div>
      {own && own.key !== form.dialect && (
        <p className="import-dialect secondary">{getTargetText(target, 'IMPORT___OTHER_DIALECT', words)}</p>
      )}
    </>
  );
};

/**
 * Chooses whether the import becomes entities or model definitions, and for entities the container
 * they go into.
 */
const Destination = ({ target, form, change }: PartProps) => {
  const id = useId();
  // These are only suggestions for the input: a name that no container has yet can be typed as
  // well. There may be no list at all.
  const containers = useWindowState(({ mainModel }) => mainModel.buckets);
  const displayName = useWindowState(({ options }) => options.namingConvention.displayName);
  const container = getLevelName(target, 'container');
  // Each pair holds the value stored in the form and the key of its label. The input for the
  // container is enabled only for 'entity'.
  const texts = [
    ['entity', 'MODAL_WINDOW___DDL_ENTITY_DESTINATION'],
    ['model_definition', 'MODAL_WINDOW___DDL_MODEL_DEFINITION_DESTINATION'],
  ] as const;
  // Both labels are given both words, and each text takes those it mentions.
  const words = {
    entities: getTargetText(target, 'MODAL_WINDOW___CONTAIN_COLLECTIONS'),
    modelDefinitions: getTargetText(target, 'CENTRAL_PANE___TAB_MODEL_DEFINITIONS').toLowerCase(),
  };
  // The name of the container stays in the form while its input is disabled, and is there again
  // when the person goes back to 'entity'. As the input turns off autocomplete, `readTypedTexts`
  // doesn't keep what is typed there.
  return (
    <>
      <div className="property" role="radiogroup" aria-labelledby={`${id}-insert`}>
        <label id={`${id}-insert`}>{getTargetText(target, 'IMPORT___INSERT')}</label>
        <div className="import-destinations">
          <RadioGroup
            value={form.destination}
            choices={texts.map(([destination, text]) => [destination, getTargetText(target, text, words)])}
            onChange={(destination) => change({ destination })}
          />
        </div>
      </div>
      <div className="property">
        <label htmlFor={id}>{getTargetText(target, 'IMPORT___INTO', { container })}</label>
        <input
          id={id}
          className="input"
          list={`${id}-containers`}
          autoComplete="off"
          value={form.container}
          disabled={form.destination !== 'entity'}
          placeholder={getTargetText(target, 'MODAL_WINDOW___DESTINATION_CONTAINER_SELECT_PLACEHOLDER', { container })}
          title={getTargetText(target, 'MODAL_WINDOW___DESTINATION_CONTAINER_SELECT_TOOLTIP', { container })}
          onChange={(event) => change({ container: event.target.value })}
        />
        <datalist id={`${id}-containers`}>
          {containers?.map((each) => (
            <option key={each.id} value={getObjectName(each, displayName)} />
          ))}
        </datalist>
      </div>
    </>
  );
};

/**
 * Shows three groups of checkboxes: the kind's own switches, the steps that follow an import, and
 * lineage. The switches are keyed by the names of form fields, so a tick writes straight to the
 * field of that name.
 */
const Switches = ({ target, kind, form, change }: PartProps) => {
  const hasLineage = useWindowState(({ mainModel }) => mainModel.isLineageEnabled);
  // A box that doesn't apply looks unticked and is disabled, but its value in the form is left
  // alone, so the tick returns once it applies again. Steps are offered only for kinds that don't
  // edit the model, and are appended in the order of ticking.
  return (
    <div className="import-switches">
      {Object.entries(kind.switches ?? {}).map(([name, text]) => (
        <Check
          key={name}
          label={findText(target, text)}
          value={isSwitchOpen(form, name) && Reflect.get(form, name) === true}
          isDisabled={!isSwitchOpen(form, name)}
          onChange={(isChecked) => change({ [name]: isChecked })}
        />
      ))}
      {listEntries(importSteps)
        .filter(({ isOffered }) => !kind.editsModel && isOffered(target))
        .map(({ name, text }) => (
          <Check
            key={name}
            label={findText(target, text)}
            value={form.destination === 'entity' && form.steps.includes(name)}
            isDisabled={form.destination !== 'entity'}
            onChange={(isChecked) =>
              change({ steps: isChecked ? [...form.steps, name] : form.steps.filter((each) => each !== name) })
            }
          />
        ))}
      {kind.lineage === 'offered' && !hasLineage && (
        <>
          <Check
            label={getTargetText(target, 'MODAL_WINDOW___DDL_LINEAGE_CAPTURE')}
            value={form.enablesLineage}
            onChange={(enablesLineage) => change({ enablesLineage })}
          />
          <p className="secondary">{getTargetText(target, 'MODAL_WINDOW___DDL_LINEAGE_WARNING')}</p>
        </>
      )}
    </div>
  );
};
