/*
 * Lets a person tick entities and relationships and set three parameters, then hands the choices
 * to `run` of the request. Ticks and parameters are the dialog's own state, while the model and
 * the target come from the window state. That state is read in two ways: `submit` takes it as it
 * is at that moment, and the example and the estimate of copies take a deferred copy, so working
 * them out doesn't hold up a tick. The dialog answers on cancel, or once the run resolves to true;
 * after false it stays open with the choices kept.
 */
import { type ReactNode, useDeferredValue, useMemo, useState } from 'react';
import { getTargetText, getText, type Wording } from '../../config/texts/getText.ts';
import type { Entity } from '../../model/entity.ts';
import {
  type DenormalizationChoices,
  findExample,
  listEmbeddable,
  mostCascadingLevels,
} from '../../modelling/denormalization/embeddings.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { estimateCopies, mostCopies } from '../../modelling/denormalization/plan.ts';
import { type CheckTreeState, getChosenEntities } from '../frame/checkTree/checkTree.ts';
import { CheckTree, ChosenCount, useCheckTree } from '../frame/checkTree/CheckTree.tsx';
import { convertModelToTree } from '../frame/checkTree/modelNodes.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { useWindowState } from '../frame/hooks.tsx';
import { Check } from '../look/Check.tsx';
import { Choice } from '../look/Choice.tsx';
import { RadioGroup } from '../look/Radio.tsx';
import { getTarget } from '../store/targets.ts';
import './denormalization.css';
import type { DenormalizationRequest } from './denormalizationDialog.ts';

/**
 * The ids are left out because they follow from the ticks in the tree and are added at each use.
 */
type Parameters = Omit<DenormalizationChoices, 'entityIds' | 'relationshipIds'>;

const defaults: Parameters = { favorEmbedding: 'document', cascadingLevels: 1, twoWayReferencing: false };

export const DenormalizationDialog = ({ request, onAnswer }: DialogProps<DenormalizationRequest, void>) => {
  const target = useWindowState(getTarget);
  const model = useWindowState(({ mainModel }) => mainModel);
  // The model's relationships are swapped for those that `listEmbeddable` returns, so no others
  // can be ticked here.
  const tree = useCheckTree(
    () =>
      convertModelToTree({
        target,
        model: { ...model, relationships: listEmbeddable(model) },
        withRelationships: true,
      }),
    { alphabetical: true, checkedAll: true },
  );
  const [parameters, setParameters] = useState(defaults);
  const deferred = useDeferredChoices(tree.state, parameters);
  // `deferred` keeps its identity while nothing in it changes, so the example isn't searched anew
  // at each render.
  const example = useMemo(() => describe(findExample(deferred)), [deferred]);

  const title = getText('MODAL_WINDOW___SUGGEST_DENORMALIZATION');
  // One ticked node of either kind is enough. `submit` tests this again, because the modal's
  // `onSubmit` doesn't pass through the button that gets `isReady`.
  const isReady = tree.state.checked.size > 0;
  const submit = async () => {
    // The tree gives one list, which is passed both as the entities and as the relationships.
    const chosen = getChosenEntities(tree.state);
    // These are the current parameters and ticks, not the deferred ones: what runs must be what is
    // on the screen. The dialog stays open while the run is awaited.
    if (isReady && (await request.run({ ...parameters, entityIds: chosen, relationshipIds: chosen }))) onAnswer();
  };
  return (
    <Modal
      title={title}
      width={760}
      onCancel={onAnswer}
      onSubmit={() => void submit()}
      footer={
        <ModalButtons action={getText('DENORMALIZATION___ACTION')} isReady={isReady} onCancel={onAnswer}>
          <ChosenCount tree={tree} />
        </ModalButtons>
      }
    >
      <div className="modal-body">
        <CheckTree tree={tree} label={title} />
        <ParameterInputs
          wording={target}
          parameters={parameters}
          example={example}
          change={(changes) => setParameters({ ...parameters, ...changes })}
        >
          <Foreseen choices={deferred} />
        </ParameterInputs>
      </div>
    </Modal>
  );
};

type ChoicesOfModel = ModelOfTarget & DenormalizationChoices;

/** The choices for the texts about them, which may lag behind: a tick is seen before those are known. */
const useDeferredChoices = (tree: CheckTreeState, parameters: Parameters): ChoicesOfModel => {
  const target = useWindowState(getTarget);
  const model = useWindowState(({ mainModel }) => mainModel);
  // React first renders with the old value and then again, at a lower priority, with the new one.
  // In between, the texts describe the choices of a moment ago.
  const deferredTree = useDeferredValue(tree);
  const deferred = useDeferredValue(parameters);
  // Without the memo each render would make a new object, and `findExample` and `estimateCopies`,
  // which are memoized on it, would run every time.
  return useMemo(() => {
    const chosen = getChosenEntities(deferredTree);
    return { target, model, ...deferred, entityIds: chosen, relationshipIds: chosen };
  }, [target, model, deferredTree, deferred]);
};

/** What the choices lead to, in the model's own names. */
const describe = ([outermost, ...others]: readonly Entity[]): string => {
  // The first entity is the one the others end up in. For a, b and c, the first text names a and
  // b, the second a and c; they are joined without a separator and closed with one full stop.
  if (!outermost) return getText('DENORMALIZATION___NOTHING');
  const outer = outermost.collectionName ?? '';
  const parts = others.map(({ collectionName: inner = '' }, index) =>
    getText(index === 0 ? 'DENORMALIZATION___EXAMPLE' : 'DENORMALIZATION___EXAMPLE_FURTHER', {
      outer,
      inner,
    }),
  );
  return `${parts.join('')}.`;
};

/** What a copied field takes with its relationship, in the model's file. */
const bytesOfCopy = 1800;

/** Copies multiply along the relationships, so nobody guesses how many there will be. */
const Foreseen = ({ choices }: { readonly choices: ChoicesOfModel }) => {
  // An estimate for the ticks at hand; the run itself counts the copies of its finished plan.
  const copies = useMemo(() => estimateCopies(choices), [choices]);
  if (copies === 0) return null;

  // Rounded to whole megabytes: 1000 copies make 1.8, shown as 2, while 277 copies make just under
  // 0.5 and come out as 0. The text without a size is then used.
  const megabytes = Math.round((copies * bytesOfCopy) / 1e6);
  // Above `mostCopies` another text replaces this one. The run compares its own count with the
  // same limit, and refuses there.
  const usual = megabytes > 0 ? 'DENORMALIZATION___FORESEEN_SIZE' : 'DENORMALIZATION___FORESEEN';
  const values = { count: copies.toLocaleString('en'), size: megabytes };
  return (
    <p className="denormalization-foreseen" role="status">
      {getText(copies > mostCopies ? 'DENORMALIZATION___TOO_MUCH' : usual, values)}
    </p>
  );
};

const kinds = [
  ['document', 'MODAL_WINDOW___SUBDOCUMENT_IN_CHILD'],
  ['array', 'MODAL_WINDOW___ARRAY_IN_PARENT'],
] as const;

/**
 * One more than the limit, since level 0 is a choice too: a limit of 3 would give 0, 1, 2 and 3.
 * They are strings for the input, and turned back into numbers on change.
 */
const levels = Array.from({ length: mostCascadingLevels + 1 }, (_, level) => [`${level}`, `${level}`] as const);

const ParameterInputs = ({
  wording,
  parameters,
  example,
  change,
  children,
}: {
  /**
   * The target, which decides how the two kinds of embedding are worded.
   */
  readonly wording: Wording;
  readonly parameters: Parameters;
  readonly example: string;
  /**
   * Each input sends just the field it changes; the dialog merges it into the rest.
   */
  readonly change: (changes: Partial<Parameters>) => void;
  readonly children: ReactNode;
}) => (
  <div className="modal-side" role="group" aria-label={getText('MODAL_WINDOW___PARAMETERS')}>
    <h3>{getText('MODAL_WINDOW___FAVOR_EMBEDDING')}</h3>
    <RadioGroup
      value={parameters.favorEmbedding}
      choices={kinds.map(([kind, text]) => [kind, getTargetText(wording, text)])}
      onChange={(favorEmbedding) => change({ favorEmbedding })}
    />
    <h3>{getText('MODAL_WINDOW___CASCADING_LEVELS')}</h3>
    <Choice
      label={getText('MODAL_WINDOW___CASCADING_LEVELS')}
      value={String(parameters.cascadingLevels)}
      choices={levels}
      onChange={(level) => change({ cascadingLevels: Number(level) })}
    />
    <p className="option secondary denormalization-hint">{example}</p>
    <h3>{getText('MODAL_WINDOW___REFERENCING')}</h3>
    <Check
      label={getText('MODAL_WINDOW___TWO_WAY')}
      title={getText('DENORMALIZATION___TWO_WAY_HINT')}
      value={parameters.twoWayReferencing}
      onChange={(twoWayReferencing) => change({ twoWayReferencing })}
    />
    {children}
  </div>
);
