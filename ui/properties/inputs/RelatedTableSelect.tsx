import { getRelatedTables } from '../../../modelling/views/joins.ts';
import { type InputProps, usePane } from '../paneContext.tsx';
import { SelectInput } from './SelectInput.tsx';

/** The table of a join subquery: one that is related to the table of what it stands in. */
export const RelatedTableSelect = (props: InputProps) => {
  const { model, path } = usePane().selection;
  const toValue = (joinedCollectionRefIdPath: unknown): string => JSON.stringify({ joinedCollectionRefIdPath });
  const options = getRelatedTables(model, path.slice(0, -1)).map(({ id, collectionName }) => ({
    name: collectionName,
    value: toValue([id]),
  }));
  const chosen = toValue(props.owner.values['joinedCollectionRefIdPath']);

  return (
    <SelectInput
      {...props}
      descriptor={{ ...props.descriptor, options }}
      value={options.some(({ value }) => value === chosen) ? chosen : ''}
    />
  );
};
