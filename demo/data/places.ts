/** Where equipment stands. Positions are GCJ-02, as the server keeps them. */
export interface Place {
  location_id: string
  name: string
  parent_id: string | null
  latitude: number
  longitude: number
}

/**
 * A name alone is a place with nothing below it; the nesting may go to any depth.
 */
type Sketch = [name: string, children?: Sketch[]]

/** Numbers the places of a tree and spreads them around the site. */
export function layOut(prefix: string, [latitude, longitude]: [number, number], sites: Sketch[]): Place[] {
  const places: Place[] = []
  const add = ([name, children = []]: Sketch, parent_id: string | null) => {
    // Numbers run depth first, so LOC-02 is 总装车间 and LOC-03 its 东跨. A place inserted in the middle
    // shifts the ids of those after it.
    const number = places.length + 1
    const location_id = `${prefix}-${String(number).padStart(2, '0')}`
    // Turning by 2.4 radians, close to the golden angle, while the radius grows with the root of
    // the number spreads the points evenly. Place 4 lies at most 0.0012 degrees north or south of
    // the centre.
    const angle = number * 2.4
    places.push({
      location_id,
      name,
      parent_id,
      latitude: latitude + Math.sin(angle) * 0.0006 * Math.sqrt(number),
      longitude: longitude + Math.cos(angle) * 0.0007 * Math.sqrt(number),
    })
    children.forEach((child) => add(child, location_id))
  }
  sites.forEach((site) => add(site, null))
  return places
}

export const plantPlaces = layOut(
  'LOC',
  [30.2741, 120.1551],
  [
    ['一号厂区', [['总装车间', [['东跨'], ['西跨']]], ['机加车间'], ['冲压车间'], ['空压站']]],
    [
      '二号厂区',
      [
        ['原料堆场'],
        ['成品仓库', [['一层月台'], ['三层货位', [['A 排'], ['B 排', [['B-01 货位'], ['B-02 货位']]]]]]],
      ],
    ],
  ],
)

export const portPlaces = layOut(
  'YARD',
  [29.9346, 121.8432],
  [
    ['集装箱码头', [['一号泊位'], ['二号泊位'], ['三号泊位']]],
    ['后方堆场', [['A 区'], ['B 区'], ['冷藏箱区']]],
    ['维修中心'],
  ],
)
