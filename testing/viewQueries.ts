/**
 * Holds the pipelines that the view tests turn into views, grouped by the collection they read,
 * with a separate list for those that are never executed. Between them they put field names in
 * many positions: plain keys, dotted paths, `$` expressions, variables, and the results of earlier
 * stages. The tests write each list as JSON and later compare it with the original, so it may hold
 * only what JSON keeps; `$regex` is therefore given as a string. The expected stages for the unrun
 * list are spelled out in the tests in this order, and have to change along with it.
 */
type Stages = readonly Readonly<Record<string, unknown>>[];

/**
 * Joins each order to its customer, and is shared by the first four queries on `orders`.
 * `localField` belongs to `orders` and `foreignField` to `customers`, so names from two
 * collections meet here, and later paths such as `$who.address.city` have to follow a rename in
 * `customers`. `who` is an array until `$unwind`; in the test documents each order finds exactly
 * one customer. Grouped by city, Ghent then totals 9, as order 3 has no `total` to add, and Ulm
 * totals 12.
 */
const who = { from: 'customers', localField: 'customerId', foreignField: '_id', as: 'who' };
/**
 * Runs inside a `$lookup` on `orders`, once for each customer. It works only where that stage
 * declares `id` in `let`: `$$id` is the customer's `_id`, while `$customerId` is a field of the
 * order. With the test documents Ann gets `[{ total: 9 }, {}]`, since order 3 has no total, Bo
 * gets `[{ total: 12 }]` and Cy an empty array. Dropping `_id` leaves `total` as the only field
 * that later stages can reach through `orders`.
 */
const bought = [{ $match: { $expr: { $eq: ['$customerId', '$$id'] } } }, { $project: { total: 1, _id: 0 } }];

/**
 * Exported because a test expects this query, and no other, to show something else once `age` is
 * renamed. The `$match` comes after the union, so its one key has to serve customers and employees
 * alike. With the test documents it lets through all five, aged 20, 40, 60, 50 and 30. When only
 * one of the collections has a new name for `age`, a single key finds either the three customers
 * or the two employees, whichever name it uses.
 */
export const viewOfBoth = [{ $unionWith: 'employees' }, { $match: { age: { $gt: 1 } } }];

/** Views as people write them, by the collection that they read. */
export const viewQueries: Readonly<Record<string, readonly Stages[]>> = {
  customers: [
    [],
    [{ $match: { active: true } }],
    [{ $match: { active: true } }, { $sort: { name: 1 } }, { $skip: 1 }, { $limit: 5 }],
    [{ $match: { $or: [{ 'address.city': 'Ghent' }, { email: { $regex: '^a' } }] } }],
    [{ $match: { address: { street: 'Kaai', city: 'Ghent', zip: 1 } } }],
    [{ $match: { $expr: { $gt: [{ $size: '$tags' }, 1] } } }],
    [{ $project: { email: 1 } }],
    [{ $project: { email: 1 } }, { $set: { email: { $toLower: '$email' } } }],
    [{ $project: { email: { $toLower: '$email' }, name: 1 } }, { $sort: { email: 1 } }],
    [{ $project: { _id: 0, name: 1, where: '$address.city' } }],
    [{ $project: { name: 1, 'address.city': 1 } }, { $match: { 'address.city': 'Ghent' } }],
    [{ $project: { address: { city: 1 }, mail: '$email' } }, { $match: { 'address.city': 'Ghent' } }],
    [{ $project: { address: 0 } }],
    [{ $unset: ['email', 'address.zip'] }],
    [{ $addFields: { label: { $concat: ['$name', ' <', '$email', '>'] } } }],
    [{ $set: { 'address.city': { $toUpper: '$address.city' } } }, { $match: { 'address.city': 'GHENT' } }],
    [{ $project: { first: { $arrayElemAt: ['$tags', 0] }, mail: { $ifNull: ['$email', 'none'] } } }],
    [{ $project: { kind: { $cond: [{ $lt: ['$age', 30] }, 'young', '$name'] } } }],
    [{ $project: { tags: { $filter: { input: '$tags', as: 'tag', cond: { $ne: ['$$tag', 'new'] } } } } }],
    [{ $project: { parts: { $objectToArray: '$address' } } }],
    [{ $unwind: '$tags' }, { $sortByCount: '$tags' }],
    [{ $group: { _id: '$address.city', names: { $push: '$name' }, count: { $sum: 1 } } }],
    [
      { $group: { _id: { city: '$address.city', active: '$active' }, all: { $push: '$$ROOT' } } },
      { $unwind: '$all' },
      { $replaceRoot: { newRoot: '$all' } },
      { $project: { name: 1, email: 1, 'address.zip': 1 } },
    ],
    [
      { $group: { _id: '$active', homes: { $push: { home: '$address', name: '$name' } } } },
      { $project: { cities: '$homes.home.city' } },
    ],
    [{ $count: 'people' }],
    [
      {
        $bucket: { groupBy: '$age', boundaries: [0, 30, 99], default: 'other', output: { names: { $push: '$name' } } },
      },
    ],
    [{ $bucketAuto: { groupBy: '$age', buckets: 2 } }],
    [
      {
        $facet: {
          cities: [{ $sortByCount: '$address.city' }],
          young: [{ $match: { age: { $lt: 30 } } }, { $project: { name: 1 } }],
        },
      },
    ],
    [{ $replaceWith: '$address' }],
    [{ $replaceRoot: { newRoot: { $mergeObjects: ['$address', { name: '$name' }] } } }],
    [{ $redact: { $cond: [{ $eq: ['$active', true] }, '$$KEEP', '$$PRUNE'] } }],
    [
      { $lookup: { from: 'orders', localField: '_id', foreignField: 'customerId', as: 'orders' } },
      { $project: { name: 1, spent: { $sum: '$orders.total' } } },
    ],
    [{ $lookup: { from: 'orders', let: { id: '$_id' }, pipeline: bought, as: 'orders' } }],
    [
      { $lookup: { from: 'orders', let: { id: '$_id' }, pipeline: bought, as: 'orders' } },
      { $group: { _id: '$orders.total' } },
    ],
    [{ $unionWith: { coll: 'employees', pipeline: [{ $match: { boss: 1 } }, { $project: { name: 1 } }] } }],
    viewOfBoth,
    [
      {
        $setWindowFields: {
          partitionBy: '$address.city',
          sortBy: { age: 1 },
          output: { rank: { $rank: {} }, sum: { $sum: '$age', window: { documents: ['unbounded', 'current'] } } },
        },
      },
    ],
  ],
  orders: [
    [
      { $lookup: who },
      { $project: { total: 1, 'lines.sku': 1, names: '$who.name', name: { $arrayElemAt: ['$who.name', 0] } } },
    ],
    [{ $lookup: who }, { $unwind: '$who' }, { $project: { total: 1, where: '$who.address.city' } }],
    [{ $lookup: who }, { $unwind: '$who' }, { $group: { _id: '$who.address.city', total: { $sum: '$total' } } }],
    [
      { $lookup: who },
      { $replaceRoot: { newRoot: { $mergeObjects: [{ $arrayElemAt: ['$who', 0] }, '$$ROOT'] } } },
      { $project: { who: 0, lines: 0 } },
    ],
    [{ $unwind: '$lines' }, { $replaceRoot: { newRoot: '$lines' } }],
    [{ $unwind: { path: '$lines', includeArrayIndex: 'place' } }, { $project: { sku: '$lines.sku', place: 1 } }],
    [
      {
        $project: {
          lines: {
            $map: {
              input: '$lines',
              as: 'line',
              in: { sku: '$$line.sku', cost: { $multiply: ['$$line.price', '$$line.count'] } },
            },
          },
        },
      },
    ],
    [
      {
        $project: { sum: { $reduce: { input: '$lines', initialValue: 0, in: { $add: ['$$value', '$$this.price'] } } } },
      },
    ],
    [{ $project: { cheap: { $let: { vars: { line: { $first: '$lines' } }, in: { $lt: ['$$line.price', 6] } } } } }],
    [
      { $project: { best: { $first: { $sortArray: { input: '$lines', sortBy: { price: -1 } } } } } },
      { $project: { sku: '$best.sku' } },
    ],
    [{ $match: { lines: { $elemMatch: { price: { $gt: 5 }, count: 1 } } } }],
    [{ $match: { 'lines.0.sku': 'pen' } }],
    [{ $group: { _id: '$customerId', top: { $top: { sortBy: { total: -1 }, output: ['$_id', '$total'] } } } }],
    [{ $densify: { field: 'day', range: { step: 1, bounds: 'full' } } }],
    [{ $fill: { sortBy: { day: 1 }, output: { total: { method: 'locf' }, note: { value: '$day' } } } }],
  ],
  employees: [
    [
      {
        $graphLookup: {
          from: 'employees',
          startWith: '$boss',
          connectFromField: 'boss',
          connectToField: '_id',
          as: 'above',
          restrictSearchWithMatch: { age: { $gt: 1 } },
        },
      },
      { $project: { names: '$above.name' } },
    ],
  ],
  // The content of these isn't in the model.
  parcels: [
    [{ $unwind: '$items' }, { $replaceRoot: { newRoot: '$items' } }],
    [{ $replaceWith: { $ifNull: ['$label', { none: true }] } }],
    [{ $replaceWith: { $arrayToObject: '$pairs' } }],
    [
      { $lookup: { from: 'depots', localField: 'depot', foreignField: '_id', as: 'depot' } },
      { $replaceWith: { $first: '$depot' } },
    ],
  ],
};

/** Stages that no engine in the tests can run, or that a view can't contain. Names are also updated in these. */
export const unrunQueries: readonly Stages[] = [
  [{ $geoNear: { near: [0, 0], distanceField: 'far', key: 'address.city', query: { email: 'a' } } }],
  [{ $search: { text: { path: ['email', 'address.city'], query: 'email' }, sort: { email: 1 } } }],
  [
    { $sample: { size: 3 } },
    { $merge: { into: 'customers', on: 'email', whenMatched: [{ $set: { email: '$$new.email' } }] } },
  ],
  [{ $match: { active: true } }, { $out: 'customers' }],
];
