/** Creates scripts like the dump of a database. The result is always the same. */

const types = [
  'integer',
  'bigint NOT NULL',
  'character varying(80) NOT NULL',
  'text',
  'timestamp with time zone DEFAULT now() NOT NULL',
  'numeric(12,2) DEFAULT 0',
  'boolean DEFAULT false NOT NULL',
  "character varying(20) DEFAULT 'new'::character varying NOT NULL",
  'uuid',
];

/** Creates 800 tables, followed by the rest of a dump: keys, 1,700 foreign keys, indexes, 5,000 comments. */
export const createDumpOfTables = (tableCount = 800): string => {
  // Wraps around, so an index beyond the last table still names an existing one: of 800 tables,
  // index 801 gives table_1.
  const nameOf = (index: number) => `public.table_${index % tableCount}`;
  // The tables come first, since the other statements name them, and the primary keys precede the
  // foreign keys that refer to them.
  return [
    ...repeat(tableCount, createTable),
    ...repeat(5000, (index) => {
      const text = `What the column holds, in a sentence of the usual length; number ${index}.`;
      // Columns 0 to 12 exist in every table, which has at least 14. As 800 and 13 share no
      // factor, no column gets two comments by default.
      return `COMMENT ON COLUMN ${nameOf(index)}.column_${index % 13} IS '${text}';`;
    }),
    ...repeat(tableCount, (index) => {
      const key = `ADD CONSTRAINT table_${index}_pkey PRIMARY KEY (id)`;
      return `ALTER TABLE ONLY ${nameOf(index)}\n    ${key};`;
    }),
    ...repeat(tableCount, (index) => {
      const columns = 'column_1, column_2';
      return `CREATE INDEX table_${index}_index ON ${nameOf(index)} USING btree (${columns});`;
    }),
    ...repeat(1700, (index) => {
      // The factor scatters the parents: key 30 leads from table_30 to table_130, as 930 % 800 is
      // 130. Key 80 leads from table_80 to itself.
      const parent = nameOf(index * 31);
      const key = `FOREIGN KEY (column_${index % 13}) REFERENCES ${parent}(id) ON DELETE CASCADE`;
      return `ALTER TABLE ONLY ${nameOf(index)}\n    ADD CONSTRAINT fkey_${index} ${key};`;
    }),
  ].join('\n\n\n');
};

const createTable = (table: number): string => {
  // Steps of 5 through 9 types reach each type within nine columns. Column 1 of table 1 gets
  // number 12 % 9 = 3, a text.
  const typeOf = (column: number) => types[(table * 7 + column * 5) % types.length];
  // Between 14 and 27 columns, besides the id.
  const columns = repeat(14 + (table % 14), (column) => `column_${column} ${typeOf(column)}`);
  return `CREATE TABLE public.table_${table} (
    id integer NOT NULL,
    ${columns.join(',\n    ')}
);

ALTER TABLE public.table_${table} OWNER TO postgres;

CREATE SEQUENCE public.table_${table}_id_seq
    START WITH 1
    INCREMENT BY 1
    NO MAXVALUE
    CACHE 1;

ALTER SEQUENCE public.table_${table}_id_seq OWNED BY public.table_${table}.id;`;
};

export const createDumpOfViews = (viewCount = 2000): string => repeat(viewCount, createView).join('\n\n\n');

const createView = (view: number): string => {
  // Between 4 and 9 columns, so every view contains all four kinds of expression below.
  const columns = repeat(4 + (view % 6), (column) => {
    const expressions = [
      `a.column_${column}`,
      `COALESCE(b.name_${column}, ''::text) AS name_${column}`,
      `CASE WHEN (a.amount > (0)::numeric) THEN 'in'::text ELSE 'out'::text END AS way_${column}`,
      `((a.first_name || ' '::text) || a.last_name) AS full_name_${column}`,
    ];
    // The first kind changes from view to view: view 1 starts with COALESCE, view 2 with CASE.
    return expressions[(view + column) % expressions.length];
  });
  // View 2 joins table_2 and table_3. The script of views doesn't create these tables.
  return `CREATE VIEW public.view_${view} AS
 SELECT ${columns.join(',\n    ')}
   FROM (public.table_${view} a
     LEFT JOIN public.table_${view + 1} b ON (((a.id = b.a_id) AND (b.kind = ANY (ARRAY[1, 2, 3])))))
  WHERE ((a.deleted_at IS NULL) AND (b.total > 10));`;
};

/**
 * A const can't be used before its line has run, so the functions above mustn't be called while
 * this module is still loading.
 */
const repeat = <Item>(count: number, create: (index: number) => Item): readonly Item[] =>
  Array.from({ length: count }, (_, index) => create(index));
