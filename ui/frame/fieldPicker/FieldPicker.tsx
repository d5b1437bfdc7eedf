/*
 * Shows the fields of a request as a tree, or as a flat list of matches while a text is typed, and
 * answers with the paths of what is picked. The request becomes a picker tree, from which
 * `listPickerRows` or `findPickerRows` makes the rows. Choices and opened rows are kept by row
 * key, the row's places in the tree, so both outlast a search and a return to the tree.
 * `isOffered` decides whether a row gets an input, and `isTaken` whether that input is disabled.
 */
import {
  useCallback,
  useDeferredValue,
  useMemo,
  useRef,
  useState,
  type CSSProperties,
  type KeyboardEvent,
} from 'react';
import { getTargetText } from '../../../config/texts/getText.ts';
import type { Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import { typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { getTypeName } from '../../../modelling/fieldTypes/typeMenu.ts';
import { HighlightedText } from '../../look/HighlightedText.tsx';
import { LongList } from '../../look/LongList.tsx';
import { getTarget } from '../../store/targets.ts';
import type { DialogProps } from '../dialogs/dialogViews.tsx';
import { Modal } from '../dialogs/Modal.tsx';
import { ModalButtons } from '../dialogs/ModalButtons.tsx';
import { useWindowState } from '../hooks.tsx';
import { SearchInput } from '../../look/SearchInput.tsx';
import './fieldPicker.css';
import type { FieldPickerRequest } from './fieldPicker.ts';
import {
  createPickerTree,
  findPickerRows,
  getPickedPaths,
  getRowKey,
  isPartOfKey,
  isRowDisabled,
  listPickerRows,
  type PickerRow,
} from './pickerRows.ts';

export const FieldPicker = ({ request, onAnswer }: DialogProps<FieldPickerRequest, readonly IdPath[]>) => {
  const { title, entityIds, isMultiple, roots } = request;
  const target = useWindowState(getTarget);
  const model = useWindowState(({ mainModel }) => request.model ?? mainModel);
  const displayName = useWindowState(({ options }) => options.namingConvention.displayName);
  const [search, setSearch] = useState('');
  // A map keeps the order of insertion, which is the order of the answer when the request is
  // ordered.
  const [chosen, setChosen] = useState<ReadonlyMap<string, PickerRow>>(new Map());
  // Rows that differ from how they start, not rows that are open: an entity that is open at first
  // closes when its key is in here.
  const [toggled, setToggled] = useState<ReadonlySet<string>>(new Set());
  // Lags behind the input while a long list is drawn, so typing stays fluent. What must fit the
  // typed text exactly has to read `search`.
  const wanted = useDeferredValue(search.trim());
  // With `roots` undefined, the default in `createPickerTree` takes the fields from the model
  // instead.
  const tree = useMemo(
    () => createPickerTree({ target, model, displayName, entityIds }, roots),
    [target, model, displayName, entityIds, roots],
  );
  const findRows = useCallback(
    (name: string) => findPickerRows(tree, name, (row) => isOffered(request, row)),
    [request, tree],
  );
  const rows = useMemo(
    () => (wanted ? findRows(wanted) : listPickerRows(tree, toggled)),
    [findRows, tree, wanted, toggled],
  );

  const choose = (row: PickerRow) => {
    // A single choice starts from an empty map, so the new row replaces the old one. With several,
    // a second click removes the row: after A, B, A, A the order is B, A.
    const next = new Map(isMultiple ? chosen : []);
    if (!next.delete(getRowKey(row))) next.set(getRowKey(row), row);
    setChosen(next);
  };
  const toggle = (key: string) => {
    const next = new Set(toggled);
    if (!next.delete(key)) next.add(key);
    setToggled(next);
  };
  /** If the typed text fits only one name, that field is chosen. */
  const getPicked = (typed: string): readonly PickerRow[] => {
    // An explicit choice wins over the typed text, and an empty text picks nothing.
    if (chosen.size > 0 || !typed) return [...chosen.values()];
    // `rows` belongs to `wanted`. If the typed text is already ahead of it, the search is made
    // again, so that Enter never picks a match of the older text.
    const found = typed === wanted ? rows : findRows(typed);
    // Taken fields don't count: of three matches with two taken, the third is picked. With two
    // free ones the text is ambiguous, and nothing is.
    const free = found.filter((row) => isOffered(request, row) && !isTaken(request, row));
    return free.length === 1 ? free : [];
  };
  // The list may still be on its way behind a fast typist.
  const isReady = search.trim() !== wanted || getPicked(wanted).length > 0;
  const submit = () => {
    // The button can be ready before the list has caught up, so the picked rows may still be none
    // here; then the dialog stays open.
    const picked = getPicked(search.trim());
    if (picked.length > 0) onAnswer(getPickedPaths(tree, picked, request.isOrdered));
  };
  const list = useRef<HTMLDivElement>(null);
  const goToList = (event: KeyboardEvent) => {
    if (event.key !== 'ArrowDown') return;
    event.preventDefault();
    // Headings have no input and taken rows a disabled one, so the focus lands on the first row
    // that can be chosen.
    list.current?.querySelector<HTMLElement>('input:enabled')?.focus();
  };
  const find = getTargetText(target, 'MODAL_WINDOW___FIND_BY_NAME');
  return (
    <Modal
      title={title}
      width={480}
      onCancel={onAnswer}
      onSubmit={submit}
      footer={
        <ModalButtons action={getTargetText(target, 'MODAL_WINDOW___CHOOSE')} isReady={isReady} onCancel={onAnswer} />
      }
    >
      <div className="modal-body field-picker">
        <SearchInput label={find} value={search} onChange={setSearch} onKeyDown={goToList} />
        <div ref={list} className="scroll">
          {rows.length === 0 && (
            <p className="secondary">
              {getTargetText(target, wanted ? 'FIND_AND_REPLACE___NO_MATCHES' : 'PROPERTIES_PANE___NO_FIELDS')}
            </p>
          )}
          <LongList items={rows} rowHeight={24} getKey={getRowKey}>
            {(row) => {
              const key = getRowKey(row);
              return (
                <Row
                  key={key}
                  request={request}
                  row={row}
                  wanted={wanted}
                  onToggle={() => toggle(key)}
                  isChosen={chosen.has(key)}
                  onChoose={choose}
                />
              );
            }}
          </LongList>
        </div>
      </div>
    </Modal>
  );
};

/**
 * `canPick` has three answers: undefined leaves the row without an input, false shows a disabled
 * one, true a free one. Without `canPick`, fields are offered and headings, at level 0, are not.
 */
const isOffered = ({ canPick }: FieldPickerRequest, { node, level }: PickerRow): boolean =>
  canPick ? canPick(node) !== undefined : level > 0;

/**
 * Compares with false, since a request without `canPick` gives undefined here, which must not
 * disable the row.
 */
const isTaken = (request: FieldPickerRequest, row: PickerRow): boolean =>
  isPartOfKey(request, row.node) || isRowDisabled(row, request.disabledItems) || request.canPick?.(row.node) === false;

interface RowProps {
  readonly request: FieldPickerRequest;
  readonly row: PickerRow;
  readonly wanted: string;
  /**
   * Covers only choices made in this dialog. Fields that the key has already are found by
   * `isPartOfKey`.
   */
  readonly isChosen: boolean;
  readonly onChoose: (row: PickerRow) => void;
  readonly onToggle: () => void;
}

/**
 * During a search the row isn't indented and shows its full name, as the rows around it may be
 * missing. In the tree, the indent comes from the number of places, so `2,0` stands one step in.
 */
const Row = ({ request, row, wanted, isChosen, onChoose, onToggle }: RowProps) => {
  const { node, places, fullName, level, isExpanded } = row;
  const target = useWindowState((state) => request.target ?? getTarget(state));
  const Heading = level === 0 ? 'b' : 'span';
  // Such a field is shown as checked but is disabled, so it is never part of the answer.
  const isPart = isPartOfKey(request, node);
  const isDisabled = isTaken(request, row);
  return (
    <div className="list-row" title={fullName} style={{ '--depth': wanted ? 0 : places.length - 1 } as CSSProperties}>
      {isExpanded === undefined ? (
        <i className="tree-toggle" />
      ) : (
        <button
          type="button"
          className="tree-toggle"
          aria-label={node.name}
          aria-expanded={isExpanded}
          onClick={onToggle}
        />
      )}
      {!isOffered(request, row) ? (
        <Heading className="name" onClick={onToggle}>
          {node.name}
        </Heading>
      ) : (
        <label aria-disabled={isDisabled}>
          <input
            className="check"
            type={request.isMultiple ? 'checkbox' : 'radio'}
            name="field"
            checked={isPart || isChosen}
            disabled={isDisabled}
            onChange={() => onChoose(row)}
          />
          <span className="name">
            <HighlightedText text={wanted ? fullName : node.name} template={wanted} />
          </span>
          <span className="secondary push">
            {'collectionName' in node.source
              ? wanted && node.parent?.name
              : getTypeName(target, typeOf(node.item as Field))}
          </span>
        </label>
      )}
    </div>
  );
};
