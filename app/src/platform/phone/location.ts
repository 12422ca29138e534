export interface Place {
  longitude: number
  latitude: number
}

/** Where the phone is; nothing when it does not say. */
export function phonePlace(): Promise<Place | undefined> {
  return new Promise(resolve => {
    if (!navigator.geolocation) return resolve(undefined)
    navigator.geolocation.getCurrentPosition(
      ({ coords: { longitude, latitude } }) => resolve({ longitude, latitude }),
      () => resolve(undefined),
      { enableHighAccuracy: true, timeout: 10_000 },
    )
  })
}
