/*
 * Edits an ordered list of entity ids with one select per id and a further select that appends.
 * Picking another entity in a row replaces the id at the same position, and an empty pick is
 * ignored, so that an id leaves the list only through its delete button. The appending select
 * keeps the plain inputId, while the rows add their index to it.
 */
import { getTargetText } from '../../../config/texts/getText.ts';
import type { Id } from '../../../model/ids.ts';
import { move } from '../../../model/lists.ts';
import { addChildEntity } from '../../editing/entities/changeNesting.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { MoveButtons } from '../MoveButtons.tsx';
import { usePane, type InputProps } from '../paneContext.tsx';
import { ItemSelect } from './ItemSelect.tsx';

/** The parents or the children of an entity, in their order: a row for each, and an empty one for the next. */
export const NestingInput = (props: InputProps) => {
  const { owner, descriptor, value, inputId, isDisabled, onChange } = props;
  const { target } = usePane().selection;
  const dispatch = useWindowDispatch();
  // Empty ids are dropped before the rows are numbered. Indexes therefore refer to this filtered
  // list, and the next change stores it without the empty ones.
  const chosen: readonly Id[] = Array.isArray(value) ? value.filter(Boolean).map(String) : [];
  // With a minimum of 1, a single id cannot be removed (1 > 1 is false), but either of two can.
  const canRemove = !isDisabled && chosen.length > (descriptor.minimumNumberOfValues ?? 0);
  // The first id on the selected item's path is the parent of a child added by the plus button.
  const [parentId = ''] = owner.selected.path;

  return (
    <div className="value-list">
      {chosen.map((id, index) => (
        <span className="values" key={id}>
          <ItemSelect
            {...props}
            inputId={`${inputId}-${index}`}
            value={id}
            onChange={(other) => other && onChange(chosen.with(index, String(other)))}
          />
          {!isDisabled && chosen.length > 1 && (
            <MoveButtons
              index={index}
              count={chosen.length}
              onMove={(direction) => onChange(move(chosen, index, index + (direction === 'up' ? -1 : 1)))}
            />
          )}
          <ToolButton
            icon="x"
            text={getTargetText(target, 'TOOLTIPS___DELETE')}
            isDisabled={!canRemove}
            onPress={() => onChange(chosen.toSpliced(index, 1))}
          />
        </span>
      ))}
      {(!isDisabled || chosen.length === 0) && (
        <span className="values">
          <ItemSelect {...props} value="" onChange={(id) => id && onChange([...chosen, id])} />
          {!isDisabled && descriptor.addAction === 'addCollectionChild' && (
            <ToolButton
              icon="plus"
              text={getTargetText(target, 'CONTEXT_MENU___ADD_CHILD_COLLECTION')}
              onPress={() => dispatch(addChildEntity({ parentId }))}
            />
          )}
        </span>
      )}
    </div>
  );
};
