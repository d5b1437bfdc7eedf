/*
 * Turns property descriptors into the headings, sections and labelled rows of the pane. Each
 * descriptor's section and input components are looked up first; then a heading, a section or a
 * row is drawn, in that order of preference. A row reads its value from the owner, keeps
 * unfinished typing to itself and sends changes to the store through changeProperty. Where a
 * descriptor refers to a relationship, owner and descriptor are exchanged together, so reading,
 * checking and writing all meet the same item.
 */
import { useId, useState, type ComponentType } from 'react';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { indexById } from '../../model/indexById.ts';
import { isBlank, omit, textOrEmpty } from '../../model/objects.ts';
import { Icon } from '../look/Icon.tsx';
import { HelpButton } from '../frame/help/HelpButton.tsx';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { isOnlyShown } from '../frame/readOnlyMode.ts';
import { changeProperty } from './editProperty.ts';
import { findInput, findSection, hasHeading, isHeading, isWide } from './inputTable.tsx';
import { getPlaceKey, ownerOf, readValue, type Owner } from './owner.ts';
import { usePane, type InputProps, type PropertiesProps, type SectionProps } from './paneContext.tsx';
import { getProblem } from './problems.ts';
import { getInputTooltip } from './tooltips.ts';

/** The properties of an item, or of a row or block in it. */
export const Properties = ({ owner, descriptors }: PropertiesProps) =>
  // The next item that is selected mostly has the same properties, so it takes over their inputs.
  setGroupsApart(descriptors).map((descriptor) => (
    <Property
      key={`${descriptor.fieldKeyword ?? ''} ${descriptor.fieldType} ${descriptor.fieldName ?? ''}`}
      owner={owner}
      descriptor={descriptor}
      neighbours={descriptors}
      Section={findSection(descriptor)}
      Input={findInput(descriptor)}
    />
  ));

/** What stood behind a group would look like a part of it, so groups come last. */
const setGroupsApart = (descriptors: readonly PropertyDescriptor[]): readonly PropertyDescriptor[] => {
  // Both filters keep the given order: a, group, b becomes a, b, group. Without any group the
  // given array itself is returned.
  const groups = descriptors.filter(hasHeading);
  return groups.length > 0 ? [...descriptors.filter((descriptor) => !hasHeading(descriptor)), ...groups] : descriptors;
};

interface PropertyProps {
  readonly owner: Owner;
  readonly descriptor: PropertyDescriptor;
  readonly neighbours: readonly PropertyDescriptor[];
  readonly Input: ComponentType<InputProps>;
}

interface AnyPropertyProps extends PropertyProps {
  readonly Section: ComponentType<SectionProps> | undefined;
}

const Property = ({ owner, descriptor: described, neighbours, Section, Input }: AnyPropertyProps) => {
  const { context, selection } = usePane();
  const isLocked = useWindowState(isOnlyShown);
  // A disabled block could still be added while it is empty, so that action goes, too.
  const descriptor = isLocked ? { ...omit(described, ['addAction']), disabled: true } : described;
  const isDisabled = descriptor.disabled ?? false;
  const usualTooltip = getInputTooltip({
    descriptor,
    values: owner.values,
    context,
    isDisabled,
    ...(isChoice(descriptor) && { place: 'select', prefix: getTargetText(selection.target, 'TOOLTIPS___SELECT') }),
  });
  // The fixed message counts only while the property is disabled; if it is missing or empty, the
  // usual tooltip stands in.
  const tooltip = (isDisabled && descriptor.fixedTooltipMessage) || usualTooltip;
  const { fieldName } = descriptor;
  // The early returns begin here, after the hooks, which have to run in the same order at each
  // render.
  if (isHeading(descriptor)) {
    return (
      <h3 className="property-heading name" title={tooltip}>
        {fieldName}
      </h3>
    );
  }

  // A section gets the owner and descriptor as they are: referencedInput is looked at only for
  // rows.
  if (Section) return <Section {...{ owner, descriptor, isDisabled, tooltip }} value={readValue(owner, descriptor)} />;

  const [shownOwner, shownDescriptor] = descriptor.referencedInput
    ? referToOtherItem(owner, descriptor, selection.model)
    : [owner, descriptor];
  return <PropertyRow {...{ neighbours, Input, tooltip }} owner={shownOwner} descriptor={shownDescriptor} />;
};

const choices: ReadonlySet<string> = new Set([
  'select',
  'selecthashed',
  'addableSelect',
  'multiselect',
  'multipleCheckboxSelect',
  'detailshashed',
]);

/** "Select type". A tooltip that begins with a capital letter says all there is to say. */
const isChoice = ({ fieldType, fieldTooltip }: PropertyDescriptor): boolean =>
  choices.has(fieldType) && !(typeof fieldTooltip === 'string' && /^\p{Lu}/u.test(fieldTooltip));

/** Some properties of a field are those of its relationship. */
const referToOtherItem = (
  owner: Owner,
  descriptor: PropertyDescriptor,
  model: ReturnType<typeof usePane>['selection']['model'],
): readonly [Owner, PropertyDescriptor] => {
  // With entityPropertyId 'r' and an owner whose r is 'x', the row edits relationship x under the
  // keyword in entityProperty. If no relationship has that id, the row stays on the original owner
  // but is disabled, which also keeps PropertyRow from judging it.
  const id = textOrEmpty(owner.values[descriptor.entityPropertyId ?? '']);
  const relationship = indexById(model.relationships).get(id);
  return relationship
    ? [
        ownerOf({ category: 'relationship', path: [id] }, relationship),
        { ...descriptor, fieldKeyword: descriptor.entityProperty },
      ]
    : [owner, { ...descriptor, disabled: true }];
};

const PropertyRow = ({
  owner,
  descriptor,
  neighbours,
  Input,
  tooltip,
}: PropertyProps & { readonly tooltip: string }) => {
  const { selection, diagramId, isBegun = false } = usePane();
  const dispatch = useWindowDispatch();
  const inputId = useId();
  // Tells which item and property a draft belongs to. Inputs are reused for the next selected
  // item, and without this the text typed for one would be judged as the value of another.
  const place = getPlaceKey(owner, descriptor.fieldKeyword);
  const [typed, setTyped] = useState<{ readonly place: string; readonly value: unknown }>();
  const value = readValue(owner, descriptor);
  const { fieldName, requiredProperty, helpUrl, helpInfo, disabled: isDisabled = false } = descriptor;
  const { target, model } = selection;
  // A draft counts only at its own place. A draft of '' is kept by ?? and judged as it is; one of
  // undefined or null falls back to the stored value.
  const judgedValue = (typed?.place === place ? typed.value : undefined) ?? value;
  // While isBegun is set, a blank value isn't judged yet, but one that isn't blank is. Disabled
  // properties are not judged in either case.
  const isJudged = !isDisabled && !(isBegun && isBlank(judgedValue));
  const found = isJudged ? getProblem({ target, model, owner, descriptor, value: judgedValue, neighbours }) : undefined;
  // The input and the message share this id, which derives from useId and so differs between rows.
  const problem = found && { ...found, id: `${inputId}-problem` };

  const change = (changed: unknown) => dispatch(changeProperty({ owner, descriptor, value: changed, diagramId }));
  const type = (typedValue: unknown) => setTyped({ place, value: typedValue });
  const input = (
    <Input {...{ owner, descriptor, value, inputId, isDisabled, tooltip, problem }} onChange={change} onType={type} />
  );
  const message = problem && (
    <p className="message" id={problem.id}>
      <Icon name="circleX" />
      {problem.message}
    </p>
  );
  // Wide inputs go without the label and the help button, so no label points to inputId here.
  if (isWide(descriptor)) {
    return (
      <>
        {input}
        {message}
      </>
    );
  }
  return (
    <div className="property">
      <label htmlFor={inputId} title={fieldName}>
        {fieldName}
        {requiredProperty && ' *'}
      </label>
      <HelpButton url={helpUrl} info={helpInfo} />
      {input}
      {message}
    </div>
  );
};
