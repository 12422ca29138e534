import { ref, watch } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { useAsk } from '@/platform/screen'
import type { MemberDraft } from './draft'
import { newVehicle } from './vehicle'

/** The vehicles of a newcomer. He may have been looked for by the plate of the first, which can be corrected. */
export function useNewVehicles(user: MemberDraft) {
  const cars = ref([newVehicle(user.car_number)])
  if (user.car_number) {
    watch(
      () => cars.value[0]!.license,
      plate => (user.car_number = plate),
    )
  }
  void useAsk()(ApiCatalogue.usersfield({ type: 3 })).then(({ code, data }) => {
    if (code === 0) cars.value[0]!.field = newVehicle('', data.list).field
  })
  return cars
}
