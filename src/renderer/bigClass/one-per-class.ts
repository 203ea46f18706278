/**
 * Creates an object that all parts of the page share in a class, at its first use:
 * `export const turnsOf = onePerClass(() => new Turns());`
 */
export function onePerClass<Services extends { courseManage: object }, One>(
  create: (services: Services) => One,
): (services: Services) => One {
  const made = new WeakMap<object, One>();
  return (services) => {
    const one = made.get(services.courseManage) ?? create(services);
    made.set(services.courseManage, one);
    return one;
  };
}
