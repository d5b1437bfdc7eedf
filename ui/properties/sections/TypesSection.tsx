import { getText } from '../../../config/texts/getText.ts';
import type { Field } from '../../../model/field.ts';
import { typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { getTypeName } from '../../../modelling/fieldTypes/typeMenu.ts';
import { prepareProperties } from '../../../modelling/pane/settings.ts';
import { moveMultipleType, removeFieldFromMultiple } from '../../editing/fields/fieldType.ts';
import { useWindowDispatch } from '../../shell/hooks.tsx';
import { getPlaceKey, ownerInside, type Values } from '../owner.ts';
import { usePane, type SectionProps } from '../paneContext.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { getPropertiesOfType } from '../typeRules.ts';
import { useFold } from '../useFold.tsx';

/** The types of a field that has several, each with the properties that only it has. */
export const TypesSection = (props: SectionProps) => {
  const types = Array.isArray(props.value) ? (props.value as readonly Field[]) : [];
  return types.map((alternative, index) => (
    <TypeEntry
      key={alternative.id}
      {...props}
      alternative={alternative}
      isFirst={index === 0}
      isLast={index === types.length - 1}
    />
  ));
};

interface TypeEntryProps extends SectionProps {
  readonly alternative: Field;
  readonly isFirst: boolean;
  readonly isLast: boolean;
}

const TypeEntry = ({ owner, isDisabled, alternative, isFirst, isLast }: TypeEntryProps) => {
  const { selection, context, Properties } = usePane();
  const { target } = selection;
  const dispatch = useWindowDispatch();
  const typeOwner = ownerInside(owner, 'multipleTypes', alternative as unknown as Values);
  const [isOpen, toggle] = useFold(getPlaceKey(typeOwner), false);
  const name = getTypeName(target, typeOf(alternative));
  const descriptors = getPropertiesOfType(target, owner.values as unknown as Field, alternative);
  const { path } = owner.selected;
  const move = (distance: -1 | 1) => dispatch(moveMultipleType({ path, additionalId: alternative.id, distance }));

  return (
    <section>
      <div className="group-header">
        <button
          type="button"
          className="tree-toggle"
          aria-expanded={isOpen}
          aria-label={name}
          onClick={() => toggle()}
        />
        <span className="name" onClick={() => toggle()}>
          {name}
        </span>
        <span className="push" />
        {isOpen && !isDisabled && (
          <>
            <ToolButton
              icon="chevronUp"
              text={getText(target, 'PROPERTIES_PANE___MOVE_UP_TOOLTIP')}
              isDisabled={isFirst}
              onPress={() => move(-1)}
            />
            <ToolButton
              icon="chevronDown"
              text={getText(target, 'PROPERTIES_PANE___MOVE_DOWN_TOOLTIP')}
              isDisabled={isLast}
              onPress={() => move(1)}
            />
          </>
        )}
        <ToolButton
          icon="x"
          text={`${getText(target, 'TOOLTIPS___DELETE')} ${name}`}
          isDisabled={isDisabled}
          onPress={() => dispatch(removeFieldFromMultiple({ path, additionalId: alternative.id }))}
        />
      </div>
      {isOpen && (
        <div className="entry">
          <Properties owner={typeOwner} descriptors={prepareProperties(selection, descriptors, alternative, context)} />
        </div>
      )}
    </section>
  );
};
