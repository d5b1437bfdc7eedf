-- The same shop a day later: customers have a phone and no city, and payments have become refunds.
CREATE SCHEMA catalog;
CREATE SCHEMA sales;

CREATE TABLE catalog.suppliers (
  supplier_id integer PRIMARY KEY,
  name varchar(80) NOT NULL,
  country char(2)
);

CREATE TABLE catalog.categories (
  category_id integer PRIMARY KEY,
  name varchar(80) NOT NULL UNIQUE,
  parent_id integer REFERENCES catalog.categories (category_id)
);

CREATE TABLE catalog.products (
  product_id integer PRIMARY KEY,
  supplier_id integer REFERENCES catalog.suppliers (supplier_id),
  category_id integer NOT NULL REFERENCES catalog.categories (category_id),
  name varchar(120) NOT NULL,
  price numeric(10, 2) NOT NULL CHECK (price >= 0),
  in_stock integer DEFAULT 0,
  released_on date
);
COMMENT ON TABLE catalog.products IS 'All that is or was for sale';

CREATE TABLE sales.customers (
  customer_id integer PRIMARY KEY,
  name varchar(120) NOT NULL,
  email varchar(200) NOT NULL UNIQUE,
  phone varchar(40),
  customer_since date
);
COMMENT ON COLUMN sales.customers.email IS 'Invoices go there';

CREATE TABLE sales.orders (
  order_id integer PRIMARY KEY,
  customer_id integer NOT NULL REFERENCES sales.customers (customer_id),
  order_date timestamp NOT NULL,
  status varchar(20) NOT NULL
);

CREATE TABLE sales.order_lines (
  order_id integer REFERENCES sales.orders (order_id),
  line_number integer,
  product_id integer NOT NULL REFERENCES catalog.products (product_id),
  quantity integer NOT NULL,
  unit_price numeric(10, 2) NOT NULL,
  PRIMARY KEY (order_id, line_number)
);

CREATE TABLE sales.refunds (
  refund_id integer PRIMARY KEY,
  order_id integer NOT NULL REFERENCES sales.orders (order_id),
  amount numeric(10, 2) NOT NULL
);

CREATE VIEW sales.open_orders AS
  SELECT o.order_id, o.order_date, c.name AS customer
  FROM sales.orders o JOIN sales.customers c ON c.customer_id = o.customer_id
  WHERE o.status = 'open';
