/** What a person reads when an exported workbook opens. */
export const excelGuideline = `1. Template usage

Use the template of your model's target. To get it, open the model and choose Tools > Forward-Engineer > Excel File.

2. References between tabs

The template does not check references between tabs: a name that stands on one tab must be written the same way on all others.
Columns with a grey background are ignored during import. Change their values directly in the application.

3. GUIDs and tab names

▪ Do not change the GUIDs of exported objects.
▪ Do not change the names of tabs, nor the titles of columns.

4. Importing data

To import the file back, open the model and choose Tools > Reverse-Engineer > Excel Template.`;
