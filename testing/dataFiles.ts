/** Creates an Avro file with this schema, and with this number of bytes instead of records. */
export const createAvroFile = (schema: object, recordBytes: number): Uint8Array => {
  const withLength = (text: string) => [toVarint(2 * Buffer.byteLength(text)), Buffer.from(text)];
  const map = [toVarint(2), ...withLength('avro.schema'), ...withLength(JSON.stringify(schema)), toVarint(0)];
  return Buffer.concat([Buffer.from('Obj\u0001'), ...map, Buffer.alloc(16 + recordBytes, 7)]);
};

const toVarint = (value: number): Buffer =>
  value < 128 ? Buffer.of(value) : Buffer.concat([Buffer.of((value % 128) + 128), toVarint(value >> 7)]);

/** The schema in Thrift's compact form: a required 32-bit column "id", an optional text "name", and no rows. */
const twoColumns = '1502193c480472696465150400150225001802696400150c250218046e616d652500001600190c00';

/** Creates a Parquet file with this number of bytes instead of pages. */
export const createParquetFile = (
  pageBytes: number,
  footer: Uint8Array = Buffer.from(twoColumns, 'hex'),
): Uint8Array => {
  const length = Buffer.alloc(4);
  length.writeUInt32LE(footer.length);
  return Buffer.concat([Buffer.from('PAR1'), Buffer.alloc(pageBytes, 7), footer, length, Buffer.from('PAR1')]);
};
