/** The types of work orders that the task center offers. The server knows them by these words, whatever the language. */
import { vocabulary } from './vocabulary'
import { trimmed } from './word'

export const orderType = vocabulary(
  {
    定期检查: { key: 'tasks.typeRegularCheck' },
    巡检: { key: 'tasks.typePatrol' },
    预防性维护: { key: 'tasks.typePreventive' },
    强制检验: { key: 'tasks.typeMandatoryInspection' },
    故障维修: { key: 'tasks.typeFaultRepair' },
    改进升级: { key: 'tasks.typeImprovement' },
    校准: { key: 'tasks.typeCalibration' },
    安装: { key: 'tasks.typeInstallation' },
    大修: { key: 'tasks.typeOverhaul' },
    工具维护: { key: 'tasks.typeToolMaintenance' },
  },
  { form: trimmed },
)
