/** What is said while workbooks are written and read. */
export const workbooksTexts = {
  WORKBOOKS___ANOTHER_TARGET: 'This workbook was written for ${target}. The open model is for ${own}.',
  WORKBOOKS___CELL: '${sheet}, row ${row}, column "${column}" (${cell}): ${message}',
  WORKBOOKS___CHOOSE_COLUMNS: 'Choose columns...',
  WORKBOOKS___COLUMNS: 'Columns of the workbook',
  WORKBOOKS___COMMON_COLUMNS: 'Several types',
  WORKBOOKS___IN_DEFINITION: '"${name}" shows what a definition holds. Change it there.',
  WORKBOOKS___MORE_FAULTS: '${count} more cells are wrong.',
  WORKBOOKS___NO_MODEL: 'This workbook holds no model. Only workbooks that this application has written can be read.',
  WORKBOOKS___NO_OPTIONS: 'This file holds no options of a workbook.',
  WORKBOOKS___NO_NAME: 'it has no name',
  WORKBOOKS___NO_SUCH_OBJECT: 'there is no "${name}"',
  WORKBOOKS___NOT_MOVED: '"${name}" names a place where this field can\'t be, so it stays where it is',
  WORKBOOKS___NOTHING_NEW: 'The workbook says what the model says already.',
  WORKBOOKS___READING: 'Reading "${name}" ...',
  WORKBOOKS___REPEATED_GUID: 'row ${row} has the same GUID, so this one is ignored. A new object needs an empty GUID.',
  WORKBOOKS___ROW: '${sheet}, row ${row}: ${message}',
  WORKBOOKS___UNKNOWN_COLUMN: 'the column "${title}" is unknown, and is ignored',
  WORKBOOKS___UNKNOWN_TYPE: '"${type}" is no type',
  WORKBOOKS___WRITING: 'Writing "${name}" ...',

  FIELD_CANNOT_CONTAIN_CHILDREN: '"${name}" is of type "${type}", which holds no others. What stands below it is ignored.',
} as const;
